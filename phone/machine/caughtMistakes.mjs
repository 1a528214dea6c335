// A thread that looks over the phones' shoulder: it hears of every error that is thrown, also when the app catches it.
import { Session } from "node:inspector";
import { parentPort, workerData } from "node:worker_threads";
import { BUNDLE, Places } from "./places.ts";

const places = new Places(workerData);
places.load(); // now: the phones stand still while an error is looked at
const session = new Session();
session.connectToMainThread();

session.on("Debugger.paused", ({ params }) => {
  session.post("Debugger.resume");
  const stack = params.data?.description ?? "";
  if (isMistake(stack)) parentPort.postMessage(places.describe(stack));
});

// As the first call begins, its library looks a hundred times for settings where phones have none. To look at each of
// these errors takes seconds, and on a busy machine half a minute in which all phones stand still.
const limits = /function (getPersistedLevel|clearPersistedLevel)\(/;
const positions = places.script
  .split("\n")
  .flatMap((line, lineNumber) => (limits.test(line) ? [{ lineNumber, columnNumber: 0 }] : []));
session.on("Debugger.scriptParsed", ({ params: { url, scriptId } }) => {
  if (url === BUNDLE) session.post("Debugger.setBlackboxedRanges", { scriptId, positions });
});

session.post("Debugger.enable");
session.post("Debugger.setPauseOnExceptions", { state: "all" }, () => parentPort.postMessage("ready"));
parentPort.on("message", () => {}); // keeps it running

/** Other errors are a way to answer. These say that our code is wrong, or that Android lacks a function. */
function isMistake(stack) {
  if (/^\w+: The method or property .* is not available on android/.test(stack)) return true;
  return /^(TypeError|ReferenceError)/.test(stack) && places.isOwnMistake(stack);
}
