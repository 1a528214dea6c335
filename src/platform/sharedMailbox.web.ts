/// <reference lib="es2024.sharedmemory" />

/** Memory in which a page asks a worker and waits for the answer, as if it had called a function. */
export interface Mailbox {
  /** Whose turn it is, the length of the message, and how far the page's leaving has come. */
  state: SharedArrayBuffer;
  message: SharedArrayBuffer;
}

/** The longest a live worker was ever seen to take is a few seconds. */
const DEADLINE_MS = 30_000;
const MAX_MESSAGE_BYTES = 2 ** 28;
/** A leaving page may still save something, at once; the worker ends when nothing more comes. */
const SILENCE_BEFORE_END_MS = 50;
/** For so long after an answer the worker looks out for the next question before it sleeps. */
const ALERT_MS = 1;
const ANSWERED = 0;
const ASKED = 1;
const LEAVING = 1;
const LEFT = 2;

const encoder = new TextEncoder();
const decoder = new TextDecoder();

export class WorkerSilent extends Error {
  override name = "WorkerSilent";
}

export function createMailbox(): Mailbox {
  return {
    state: new SharedArrayBuffer(12),
    message: new SharedArrayBuffer(2 ** 20, { maxByteLength: MAX_MESSAGE_BYTES }),
  };
}

/** The page's side. Questions and answers travel as JSON. */
export function ask(mailbox: Mailbox, question: unknown): unknown {
  const state = new Int32Array(mailbox.state);
  write(mailbox, question);
  Atomics.store(state, 0, ASKED);
  Atomics.notify(state, 0);
  waitForAnswer(state);
  const answer = read(mailbox) as { value: unknown; error?: string };
  if (answer.error !== undefined) throw new Error(answer.error);
  return answer.value;
}

/** Lets the worker end by itself. The browser would take two seconds to end one that sleeps. */
export function leave(mailbox: Mailbox) {
  const state = new Int32Array(mailbox.state);
  Atomics.store(state, 2, LEAVING);
  Atomics.notify(state, 0);
}

/** The worker's side. Returns when the page has left. */
export function answerPage(mailbox: Mailbox, answer: (question: unknown) => unknown) {
  const state = new Int32Array(mailbox.state);
  for (;;) {
    stayAlert(state);
    const isLeaving = Atomics.load(state, 2) === LEAVING;
    const wakeUp = Atomics.wait(state, 0, ANSWERED, isLeaving ? SILENCE_BEFORE_END_MS : undefined);
    if (wakeUp === "timed-out") {
      Atomics.store(state, 2, LEFT);
      return;
    }
    if (Atomics.load(state, 0) !== ASKED) continue;
    try {
      write(mailbox, { value: answer(read(mailbox)) });
    } catch (error) {
      write(mailbox, { error: error instanceof Error ? error.message : String(error) });
    }
    Atomics.store(state, 0, ANSWERED);
  }
}

/** Questions come in bursts, and to wake up from sleep takes longer than most answers. */
function stayAlert(state: Int32Array) {
  const end = performance.now() + ALERT_MS;
  while (Atomics.load(state, 0) !== ASKED && performance.now() < end);
}

/** A page may not sleep, only look again. */
function waitForAnswer(state: Int32Array) {
  let waited = 0;
  let lookedAt = performance.now();
  while (Atomics.load(state, 0) === ASKED) {
    const now = performance.now();
    waited += Math.min(now - lookedAt, 100); // a computer that slept meanwhile adds next to nothing
    lookedAt = now;
    // A page that asks too late would freeze until then, and with it the one that comes next.
    if (waited > DEADLINE_MS || Atomics.load(state, 2) === LEFT)
      throw new WorkerSilent("The local database stopped answering");
  }
}

function write({ state, message }: Mailbox, value: unknown) {
  const bytes = encoder.encode(JSON.stringify(value));
  if (bytes.length > message.byteLength) message.grow(bytes.length);
  new Uint8Array(message).set(bytes);
  new Int32Array(state)[1] = bytes.length;
}

function read({ state, message }: Mailbox): unknown {
  const length = new Int32Array(state)[1];
  return JSON.parse(decoder.decode(new Uint8Array(message, 0, length).slice())); // shared bytes can't be decoded
}
