import type { Locator, Page } from "playwright-core";

type Point = { x: number; y: number };
/** How much of it lies on the screen. */
type Tip = { radiusX?: number; radiusY?: number };

/** Touches a page like a finger, also one that is otherwise used by mouse. */
export async function fingerOn(page: Page) {
  const session = await page.context().newCDPSession(page);
  const touchAt = (
    timestamp: number | undefined,
    type: "touchStart" | "touchMove" | "touchEnd",
    ...touchPoints: (Point & Tip)[]
  ) => session.send("Input.dispatchTouchEvent", { type, touchPoints, timestamp });
  const touch = touchAt.bind(null, undefined);
  return {
    async hold(at: Point & Tip, ms: number) {
      await touch("touchStart", at);
      await page.waitForTimeout(ms);
      await touch("touchEnd");
    },
    /** The page sees that time between the two, also where a busy machine is late with the second one. */
    async tapTwice(at: Point, ms = 0) {
      const seconds = Date.now() / 1000;
      const tap = (second: number) => [touchAt(second, "touchStart", at), touchAt(second, "touchEnd")];
      const first = tap(seconds);
      if (ms > 0) await page.waitForTimeout(ms);
      await Promise.all([...first, ...tap(seconds + ms / 1000)]);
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

/** A mouse that lay still there. Sent in one go: on a busy machine, the page would get the click much later. */
export async function nudgeAndClick(page: Page, at: Point) {
  const session = await page.context().newCDPSession(page);
  const button = { ...at, button: "left", clickCount: 1 } as const;
  await Promise.all([
    session.send("Input.dispatchMouseEvent", { type: "mouseMoved", ...at }),
    session.send("Input.dispatchMouseEvent", { type: "mousePressed", ...button }),
    session.send("Input.dispatchMouseEvent", { type: "mouseReleased", ...button }),
  ]);
}

/** The page sees 200 ms between one and the next, however long `between` takes on a busy machine. */
export async function pressEnterThrice(page: Page, between: () => Promise<void>) {
  const session = await page.context().newCDPSession(page);
  const key = { key: "Enter", code: "Enter", windowsVirtualKeyCode: 13 };
  const seconds = Date.now() / 1000;
  const pressAt = async (timestamp: number) => {
    await session.send("Input.dispatchKeyEvent", { type: "keyDown", text: "\r", timestamp, ...key });
    await session.send("Input.dispatchKeyEvent", { type: "keyUp", timestamp, ...key });
  };
  await pressAt(seconds);
  await between();
  await pressAt(seconds + 0.2);
  await pressAt(seconds + 0.4);
}

/** Without waiting in between for the page, which on a busy machine would see two single clicks. */
export async function clickTwice(button: Locator) {
  await button.click({ trial: true });
  const { x, y, width, height } = (await button.boundingBox())!;
  const session = await button.page().context().newCDPSession(button.page());
  const at = { x: x + width / 2, y: y + height / 2, button: "left", clickCount: 1 } as const;
  const click = ["mousePressed", "mouseReleased"] as const;
  await Promise.all(
    [...click, ...click].map((type) => session.send("Input.dispatchMouseEvent", { type, ...at })),
  );
}
