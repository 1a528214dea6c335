/**
 * On the first page, as on a phone: the one shown now may belong to an account that is no longer in use. Fails without
 * a connection, when the browser would show a page of its own in place of the app.
 */
export async function restartApp() {
  await fetch("/", { cache: "no-store", signal: AbortSignal.timeout(ANSWER_MS) });
  window.location.replace("/");
}

const ANSWER_MS = 5000;
