import { appUpdates } from "./appUpdates";

/** A newer build takes the place of this one on the server, with the parts that this page has not needed yet. */
export function reloadWhenOutdated() {
  /** Many parts can fail together, and one look tells for all. */
  let isLooking = false;
  window.addEventListener(
    "error",
    ({ target }) => {
      if (isLooking || !(target instanceof HTMLScriptElement)) return;
      isLooking = true;
      reloadIfOutdated()
        .catch(() => {}) // no connection: the error page helps
        .finally(() => {
          isLooking = false;
        });
    },
    true, // what fails to load tells only those who listen on the way down
  );
}

async function reloadIfOutdated() {
  const address = window.location.href; // the error page takes the place of the screen, and of its address
  if (appUpdates.isEnabled && (await appUpdates.isAvailable())) window.location.replace(address);
}
