/*
 * Measures a voice call of five as one member sees it: how soon the call stands after "Accept
 * call", how many tiles one mute draws again, how even the frames stay, and what the room costs
 * this process with five cameras on. Everybody has a page in one browser context, kept apart by
 * host name. The tile counter has to be in place before the caller's page loads the app. The
 * slowdown comes after the answers are timed, so those figures are taken without it.
 */
import type { Page } from "playwright-core";
import { press, pressInCall, startGroup } from "../../e2e/testing/pages";
import { register } from "../../e2e/testing/signIn";
import { report } from "../report";
import type * as PageProbes from "./pageProbes";
import { MADE_UP_DEVICES, onStage, partOf, slowDown } from "./stage";

/** On the page. */
declare const probes: typeof PageProbes;
declare const tilesDrawn: number;

/**
 * The first name counts: the mute below is pressed on the first friend's page and awaited under
 * the label of Ben.
 */
const FRIENDS = ["Ben", "Cleo", "Dan", "Eva"];
const ROUNDS = 5;
const WORK_SECONDS = 10;
/** All five run on this machine, and what a phone has for pictures does not. */
const SLOWDOWN = 2;

/** A call of five, seen by one of them. */
export async function main() {
  await onStage(async ({ service, phone }) => {
    const page = await phone("caller", MADE_UP_DEVICES);
    await page.context().grantPermissions(["camera", "microphone"]); // as after the first call
    // A host name for each person gives each an origin, and so a storage, of their own within the
    // one context. For "Cleo", localhost becomes cleo.localhost; on a shared origin the second to
    // register would meet the first one's data.
    const addressOf = (name: string) => service.url.replace("localhost", `${name.toLowerCase()}.localhost`);
    const friends: Page[] = [];
    for (const name of FRIENDS) {
      const friend = await page.context().newPage();
      await register(friend, addressOf(name), name);
      friends.push(friend);
    }
    // Init scripts run at a page's later navigations, ahead of its own scripts. After register it
    // would be too late, as React looks for the hook while it loads.
    await page.addInitScript(countTiles);
    await register(page, addressOf("Ana"), "Ana");
    await startGroup(page, "Hike", ...FRIENDS);
    await press(page, "Voice call");
    const answers: number[] = [];
    for (const friend of friends) {
      await friend.bringToFront();
      // Not awaited yet: the page must be listening before the button is pressed, or the pointerup
      // would pass unnoticed.
      const isThere = friend.evaluate(() =>
        probes.msFromNext("pointerup", () => document.querySelector("[aria-label='Minimize call']") !== null),
      );
      await press(friend, "Accept call");
      answers.push(await isThere);
    }
    report({ name: "the call stands there, after Accept", ms: partOf(answers, 0.5), limitMs: 200 });
    await page.bringToFront();
    await press(page, "Camera");
    await chooseLayout(page, "Speaker view");
    await page.getByRole("button", { name: "Your video" }).waitFor();
    await page.waitForTimeout(5000);
    await slowDown(page, SLOWDOWN);

    const before = await page.evaluate(() => tilesDrawn);
    await pressInCall(friends[0]!, "Mute");
    await page.getByRole("button", { name: /^Ben, microphone off/ }).waitFor();
    // A difference, since the counter has been running since the page loaded and holds the
    // drawings of the whole call so far.
    const drawn = (await page.evaluate(() => tilesDrawn)) - before;
    console.log(`${"tiles drawn when one of five mutes".padEnd(48)}${String(drawn).padStart(9)}`);

    const gaps = { rest: [] as number[], drag: [] as number[], layout: [] as number[] };
    // Frames are watched from before the work starts, and the result is awaited after it. With
    // empty work this gives the gaps of a call left alone, which serve as the floor.
    const during = async (work: () => Promise<unknown>) => {
      const measured = page.evaluate(() => probes.gapsFor(2));
      await work();
      return partOf(await measured, 0.95);
    };
    for (let round = 0; round < ROUNDS; round++) {
      gaps.rest.push(await during(async () => {}));
      gaps.drag.push(await during(() => dragOwnPicture(page)));
      gaps.layout.push(await during(() => chooseLayout(page, round % 2 ? "Speaker view" : "Grid view")));
      // Outside the measurement, so that the next round drags the picture in the layout where it
      // was first waited for.
      if (round % 2 === 0) await chooseLayout(page, "Speaker view");
    }
    const floor = { floorMs: partOf(gaps.rest, 0.5), goal: 1.2 };
    report({ name: "frame gap, 95 of 100, dragging the own picture", ms: partOf(gaps.drag, 0.5), ...floor });
    report({ name: "frame gap, 95 of 100, changing the layout", ms: partOf(gaps.layout, 0.5), ...floor });

    // The caller's own camera has been on since before the layouts, so these four make it five.
    for (const friend of friends) {
      await friend.bringToFront();
      await pressInCall(friend, "Camera");
    }
    await page.bringToFront();
    await page.waitForTimeout(5000);
    report({
      name: "the room's work in a second, with five cameras",
      ms: await workInSecond(),
      limitMs: 500,
    });
  });
}

/** Of this process, which has the service with its media room, and little else to do meanwhile. */
async function workInSecond(): Promise<number> {
  // Node counts in microseconds. 3,000,000 of user and 1,000,000 of system time make 4,000 ms,
  // over ten seconds 400 ms in each, which is under the limit of 500.
  const before = process.cpuUsage();
  await new Promise((resolve) => setTimeout(resolve, WORK_SECONDS * 1000));
  const { user, system } = process.cpuUsage(before);
  return (user + system) / 1000 / WORK_SECONDS;
}

async function chooseLayout(page: Page, name: string) {
  await pressInCall(page, "More");
  await page.getByRole("radio", { name }).click();
  // The same button closes the menu again, so the next call finds it closed.
  await press(page, "More");
}

async function dragOwnPicture(page: Page) {
  // The box is null while the picture is not visible, and the next line would then throw.
  const place = await page.getByRole("button", { name: "Your video" }).boundingBox();
  const { x, y } = place!;
  await page.mouse.move(x + 30, y + 30);
  await page.mouse.down();
  // To the other side of the screen, so that each drag really moves it: a picture at x = 16 is
  // taken to 330, one at x = 250 to 60. The forty steps make forty moves of the pointer instead of
  // a single jump.
  await page.mouse.move(x < 100 ? 330 : 60, y + 30, { steps: 40 });
  await page.mouse.up();
}

/**
 * On the page, before the app: stands where React's own tools would, and is told of each drawing. A tile is known by what
 * it is given.
 */
function countTiles() {
  interface Fiber {
    child: Fiber | null;
    sibling: Fiber | null;
    alternate: Fiber | null;
    flags: number;
    memoizedProps: unknown;
  }
  // Playwright sends the function to the page as source text, so this has to stand inside it; a
  // constant of the module would not exist there. React sets this lowest bit on a component whose
  // function has run.
  const HAS_RENDERED = 1;
  const counter = window as unknown as { tilesDrawn: number };
  counter.tilesDrawn = 0;
  const visit = (parent: Fiber) => {
    // React keeps the same child where it skipped a whole subtree. A parent drawn for the first
    // time has no alternate, so everything below it is visited.
    if (parent.child === parent.alternate?.child) return; // nothing below was drawn
    for (let fiber = parent.child; fiber; fiber = fiber.sibling) {
      const props = fiber.memoizedProps as object | null;
      const isTile = props && typeof props === "object" && "displayName" in props && "variant" in props;
      // A tile that was passed over while its neighbour was drawn is visited too, but lacks the
      // bit and is not counted.
      if (isTile && fiber.flags & HAS_RENDERED) counter.tilesDrawn++;
      visit(fiber);
    }
  };
  Object.assign(window, {
    __REACT_DEVTOOLS_GLOBAL_HOOK__: {
      ...{ supportsFiber: true, renderers: new Map(), inject: () => 1, onCommitFiberUnmount() {} },
      // React calls this after each commit, when current is already the tree that was just put on
      // the screen.
      onCommitFiberRoot: (_id: number, root: { current: Fiber }) => visit(root.current),
    },
  });
}
