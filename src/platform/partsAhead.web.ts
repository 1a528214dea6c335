/**
 * Fetches into the browser's cache what the page has not needed yet: a chat opened for the first time must not need a
 * connection.
 */
export async function fetchPartsAhead() {
  while (!navigator.onLine) await nextChance();
  const answer = await fetch("/parts.json"); // written with the build
  const parts: string[] = await answer.json();
  for (const part of parts) {
    const link = document.createElement("link");
    link.rel = "prefetch"; // after everything that somebody waits for
    link.href = part;
    document.head.append(link);
  }
}

type LoadPart = (part: unknown) => Promise<void>;

/** Where the bundler looks for what loads a part of the app. */
const LOADER = "__loadBundleAsync";

/** Without a connection, a part that isn't there yet comes later, instead of failing for good. */
export function waitForParts(onWait: () => void) {
  const page = window as unknown as Record<typeof LOADER, LoadPart>;
  const load = page[LOADER];
  const loadOnline: LoadPart = async (part) => {
    for (let hasWaited = false; ; hasWaited = true) {
      try {
        return await load(part);
      } catch (error) {
        if (await isServerThere()) throw error; // and has a newer build, without this part
        if (!hasWaited) onWait();
        await nextChance();
      }
    }
  };
  page[LOADER] = Object.assign(loadOnline, load);
}

const NEXT_CHANCE_MS = 3000;

/** A browser counts as online in any network, also while the server restarts. */
function isServerThere(): Promise<boolean> {
  return fetch("/", { cache: "no-store" }).then(
    () => true,
    () => false,
  );
}

function nextChance() {
  return new Promise((resolve) => {
    window.addEventListener("online", resolve, { once: true });
    setTimeout(resolve, NEXT_CHANCE_MS);
  });
}
