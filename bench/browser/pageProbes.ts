// Runs in the page, from its start.

/** Unknown to the page's types so far. */
declare const scheduler: {
  postTask(run: () => void, options: { priority: "user-blocking" }): Promise<void>;
};

/** What sockets brought, and when, before the app heard of it. */
const arrivals: { text: string; at: number }[] = [];

const PlainSocket = window.WebSocket;
window.WebSocket = class extends PlainSocket {
  constructor(url: string | URL, protocols?: string | string[]) {
    super(url, protocols);
    this.addEventListener("message", ({ data }) =>
      arrivals.push({ text: String(data), at: performance.now() }),
    );
  }
};

/** Each row that is drawn words one time of day, so this counts them. */
export const timesWorded = countFormats(Intl.DateTimeFormat.prototype);
/** The same for lists of money. */
export const amountsWritten = countFormats(Intl.NumberFormat.prototype);

function countFormats(prototype: object): () => number {
  let count = 0;
  const plainFormat = Object.getOwnPropertyDescriptor(prototype, "format")!.get!;
  Object.defineProperty(prototype, "format", {
    get() {
      const format = plainFormat.call(this);
      return (value: unknown) => {
        count++;
        return format(value);
      };
    },
  });
  return () => count;
}

/** How long after the next tap a text stands at the foot of the chat, just above where people write. */
export function msFromTapTo(text: string): Promise<number> {
  return msFromNext("pointerup", () => isAtFoot(text));
}

/** How long after the next event of that kind the page was first painted as wanted. */
export function msFromNext(event: "pointerup" | "keydown", isThere: () => boolean): Promise<number> {
  return new Promise((resolve, reject) => {
    const begin = ({ timeStamp }: Event) =>
      void whenPainted(isThere).then((at) => resolve(at - timeStamp), reject);
    window.addEventListener(event, begin, { capture: true, once: true });
  });
}

/** How long after its frame came a message stands there. */
export async function msFromArrivalTo(text: string): Promise<number> {
  const shownAt = await whenPainted(() => isAtFoot(text));
  const arrival = arrivals.find((one) => one.text.includes(text));
  return shownAt - (arrival?.at ?? Number.NaN);
}

/** How long after each key press the field that has the focus showed its letter, in ms. */
export const keyPresses: number[] = [];

window.addEventListener(
  "keydown",
  async ({ timeStamp, target, key }) => {
    if (!(target instanceof HTMLTextAreaElement)) return;
    do await nextFrame();
    while (!target.value.endsWith(key));
    await painted();
    keyPresses.push(performance.now() - timeStamp);
  },
  { capture: true },
);

/** Scrolls the tallest part of the page up at a reader's speed. Answers the gaps between frames, in ms. */
export function frameGaps(seconds: number): Promise<number[]> {
  const scroller = [...document.querySelectorAll<HTMLElement>("*")]
    .filter((element) => /auto|scroll/.test(getComputedStyle(element).overflowY))
    .reduce((a, b) => (b.scrollHeight > a.scrollHeight ? b : a));
  return gapsFor(seconds, (gap) => {
    scroller.scrollTop -= gap * POINTS_PER_MS;
  });
}

/** The gaps between the frames of that time, in ms, whatever happens in it. */
export async function gapsFor(seconds: number, onFrame?: (gap: number) => void): Promise<number[]> {
  const gaps: number[] = [];
  let last = await nextFrame();
  const endsAt = last + seconds * 1000;
  while (last < endsAt) {
    const now = await nextFrame();
    gaps.push(now - last);
    onFrame?.(now - last);
    last = now;
  }
  return gaps;
}

/** When the page was first painted with this text, in ms since its start. */
export async function msToText(text: string): Promise<number> {
  while (!document.body?.textContent.includes(text)) await nextFrame();
  await painted();
  return performance.now();
}

const POINTS_PER_MS = 1.5;

const LONGEST_WAIT_MS = 60_000;

/** When the first such frame was. */
async function whenPainted(isThere: () => boolean): Promise<number> {
  const endsAt = performance.now() + LONGEST_WAIT_MS;
  do {
    if ((await nextFrame()) > endsAt) throw new Error("The page doesn't come to look as it is waited for");
  } while (!isThere());
  await painted();
  return performance.now();
}

/** It runs in each frame that is measured, so it has to be quick. */
function isAtFoot(text: string) {
  const lines = document.querySelectorAll<HTMLElement>("[dir=auto]"); // each text of the app has it
  for (let index = lines.length - 1; index >= 0; index--) {
    const line = lines[index];
    if (!line.firstChild?.textContent?.startsWith(text)) continue;
    const { bottom } = line.getBoundingClientRect();
    const isDrawn = line.checkVisibility({ opacityProperty: true, visibilityProperty: true });
    if (isDrawn && bottom > innerHeight - 200 && bottom < innerHeight) return true;
  }
  return false;
}

/** What is most urgent and posted from a frame's callback comes right after its painting. */
function painted(): Promise<void> {
  return scheduler.postTask(() => {}, { priority: "user-blocking" });
}

function nextFrame(): Promise<number> {
  return new Promise((resolve) => requestAnimationFrame(resolve));
}
