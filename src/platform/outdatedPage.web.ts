import { appUpdates } from "./appUpdates";

/** A newer build takes the place of this one on the server, with the parts that this page has not needed yet. */
export function reloadWhenOutdated() {
  window.addEventListener(
    "error",
    ({ target }) => {
      if (target instanceof HTMLScriptElement) reloadIfOutdated().catch(() => {}); // no connection: the error page helps
    },
    true, // what fails to load tells only those who listen on the way down
  );
}

async function reloadIfOutdated() {
  const address = window.location.href; // the error page takes the place of the screen, and of its address
  if (appUpdates.isEnabled && (await appUpdates.isAvailable())) window.location.replace(address);
}
