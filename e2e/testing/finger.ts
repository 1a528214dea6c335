import type { Page } from "playwright-core";

type Point = { x: number; y: number };

/** Touches a page like a finger, also one that is otherwise used by mouse. */
export async function fingerOn(page: Page) {
  const session = await page.context().newCDPSession(page);
  const touch = (type: "touchStart" | "touchMove" | "touchEnd", ...touchPoints: Point[]) =>
    session.send("Input.dispatchTouchEvent", { type, touchPoints });
  return {
    async hold(at: Point, ms: number) {
      await touch("touchStart", at);
      await page.waitForTimeout(ms);
      await touch("touchEnd");
    },
    async drag(at: Point, by: Point) {
      await touch("touchStart", at);
      for (let step = 1; step <= 8; step++) {
        await touch("touchMove", { x: at.x + (by.x * step) / 8, y: at.y + (by.y * step) / 8 });
      }
      await touch("touchEnd");
    },
  };
}
