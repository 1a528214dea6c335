import { setTimeout } from "node:timers/promises";
import type { Page } from "playwright-core";
import { NOTICE_MS, SAME_PLACE } from "../../src/platform/tapRule";

/** Clicks as people do, who first look at what has come where they have just clicked. */
export function lookFirst(page: Page) {
  const frame = page.mainFrame();
  let last = { x: 0, y: 0, at: Number.NEGATIVE_INFINITY };
  // Every locator clicks by these.
  for (const name of ["click", "dblclick"] as const) {
    const click = frame[name].bind(frame);
    frame[name] = async (selector, options) => {
      const button = page.locator(selector);
      const isSoon = performance.now() - last.at < NOTICE_MS;
      await click(selector, { ...options, trial: true }); // brings it into sight, where it can be measured
      const box = await button.boundingBox(); // nothing, should it just be drawn anew
      const { x, y } = box ? { x: box.x + box.width / 2, y: box.y + box.height / 2 } : last;
      if (isSoon && Math.hypot(x - last.x, y - last.y) < SAME_PLACE) await setTimeout(NOTICE_MS);
      await click(selector, options);
      last = { x, y, at: performance.now() };
    };
  }
}
