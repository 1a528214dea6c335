/**
 * Fetches into the browser's cache what the page has not needed yet: a chat opened for the first time must not need a
 * connection.
 */
export async function fetchPartsAhead() {
  const answer = await fetch("/parts.json"); // written with the build
  const parts: string[] = await answer.json();
  for (const part of parts) {
    const link = document.createElement("link");
    link.rel = "prefetch"; // after everything that somebody waits for
    link.href = part;
    document.head.append(link);
  }
}
