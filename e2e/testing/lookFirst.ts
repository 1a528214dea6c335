import { setTimeout } from "node:timers/promises";
import type { Page } from "playwright-core";

/** So soon and so near, the app takes a click for the second one of a double click. */
const AGAIN_MS = 500;
const SAME_PLACE = 24;

/** Clicks as people do, who first look at what has come where they have just clicked. */
export function lookFirst(page: Page) {
  const frame = page.mainFrame();
  let last = { x: 0, y: 0, at: Number.NEGATIVE_INFINITY };
  // Every locator clicks by these.
  for (const name of ["click", "dblclick"] as const) {
    const click = frame[name].bind(frame);
    frame[name] = async (selector, options) => {
      const button = page.locator(selector);
      const isSoon = performance.now() - last.at < AGAIN_MS;
      await (isSoon ? click(selector, { ...options, trial: true }) : button.scrollIntoViewIfNeeded(options));
      const box = await button.boundingBox(); // nothing, should it just be drawn anew
      const { x, y } = box ? { x: box.x + box.width / 2, y: box.y + box.height / 2 } : last;
      if (isSoon && Math.hypot(x - last.x, y - last.y) < SAME_PLACE) await setTimeout(AGAIN_MS);
      await click(selector, options);
      last = { x, y, at: performance.now() };
    };
  }
}
