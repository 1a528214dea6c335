export type Touch = Pick<PointerEvent, "pointerId" | "pointerType" | "isPrimary" | "clientX" | "clientY">;

interface Following {
  /** The finger's first movement decides whether it swipes or scrolls: points to the side, and up or down. */
  swipeStarts: number;
  scrollStarts: number;
  /** How far the finger is from where it began, sideways. */
  onMove: (travel: number) => void;
  /** With its speed to the side, in points per second. */
  onEnd: (isCancelled: boolean, velocity: number) => void;
}

/** Says nothing of a finger that scrolls, or is not alone. */
export function followFinger(down: Touch, { swipeStarts, scrollStarts, onMove, onEnd }: Following) {
  if (down.pointerType === "mouse" || !down.isPrimary) return;
  let isSwiping = false;
  let velocity = 0;
  let last = { x: down.clientX, at: performance.now() };
  const listening = new AbortController();
  const listen = (
    type: "pointerdown" | "pointermove" | "pointerup" | "pointercancel",
    on: (event: PointerEvent) => void,
  ) => window.addEventListener(type, on, { signal: listening.signal });
  const end = (isCancelled: boolean) => {
    listening.abort();
    const isResting = performance.now() - last.at > RESTING_MS;
    if (isSwiping) onEnd(isCancelled, isResting ? 0 : velocity);
  };
  listen("pointermove", ({ clientX, clientY, timeStamp }) => {
    if (!isSwiping && Math.abs(clientY - down.clientY) >= scrollStarts) return end(true);
    velocity = (1000 * (clientX - last.x)) / Math.max(1, timeStamp - last.at);
    last = { x: clientX, at: timeStamp };
    const travel = clientX - down.clientX;
    isSwiping ||= Math.abs(travel) >= swipeStarts;
    if (isSwiping) onMove(travel);
  });
  listen("pointerdown", ({ pointerId }) => pointerId !== down.pointerId && end(true));
  listen("pointerup", () => end(false));
  listen("pointercancel", () => end(true));
}

/** A finger that stood still before it left was not quick. */
const RESTING_MS = 100;

interface Pressing {
  holdMs: number;
  onTap: () => void;
  onHold: () => void;
}

/** For a finger that stays where it came down: it lifts soon, or holds on. */
export function followPress(down: Touch, { holdMs, onTap, onHold }: Pressing) {
  if (down.pointerType === "mouse" || !down.isPrimary) return;
  const listening = new AbortController();
  const end = () => {
    listening.abort();
    clearTimeout(hold);
  };
  const hold = setTimeout(() => {
    end();
    onHold();
  }, holdMs);
  const { signal } = listening;
  const movesOn = ({ clientX, clientY }: PointerEvent) =>
    Math.hypot(clientX - down.clientX, clientY - down.clientY) > STILL && end();
  window.addEventListener("pointermove", movesOn, { signal });
  window.addEventListener("pointerdown", ({ pointerId }) => pointerId !== down.pointerId && end(), {
    signal,
  });
  window.addEventListener("pointercancel", end, { signal });
  window.addEventListener(
    "pointerup",
    () => {
      end();
      onTap();
    },
    { signal },
  );
}

/** How far a resting finger strays, in points. */
const STILL = 10;
