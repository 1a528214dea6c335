import { build } from "esbuild";
import type { Page } from "playwright-core";
import { signIn } from "../../e2e/testing/signIn";
import { Device } from "../../service/testing/people";
import { api } from "../../src/foundation/endpoints";
import { setApiUrl } from "../../src/foundation/serverAddress";
import { report } from "../report";
import type * as PageProbes from "./pageProbes";
import { onStage, type Stage, slowDown } from "./stage";

/** On the page. */
declare const probes: typeof PageProbes;
declare const timesWorded: number;

const CHATS = 1000;
const ROUNDS = 5;

/** The list of somebody with a thousand chats, on a phone's processor. */
export async function main() {
  await onStage(async ({ service, phone }) => {
    service.controls?.seed({ people: CHATS / 2, chats: CHATS, messages: 3 });
    const page = await phone("lister");
    await page.addInitScript(countWordedTimes);
    await signIn(page, service.url, "p001");
    await firstRow(page).waitFor();
    await page.waitForTimeout(5000);
    await slowDown(page);

    const openings: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      await page.reload();
      await firstRow(page).waitFor();
      openings.push(await page.evaluate(() => performance.now()));
      await page.waitForTimeout(3000);
    }
    report({ name: "first of 1,000 chats after opening the app", ms: middleOf(openings), limitMs: 2000 });

    const rows = await rowsDrawnForOneMessage(service, page);
    console.log(`${"rows drawn when one of 1,000 chats changes".padEnd(48)}${String(rows).padStart(9)}`);

    const plain = await page.context().newPage();
    await plain.setContent("");
    await plain.addScriptTag({ content: await plainTexts() });
    await slowDown(plain);
    const gaps: number[] = [];
    const floors: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      gaps.push(await frameGap(page));
      floors.push(await frameGap(plain));
    }
    report({
      name: "frame gap, 95 of 100, scrolling 1,000 chats",
      ms: middleOf(gaps),
      floorMs: middleOf(floors),
      goal: 1.2,
    });
  });
}

function firstRow(page: Page) {
  return page.getByText("Message 3").first();
}

async function rowsDrawnForOneMessage(service: Stage["service"], page: Page): Promise<number> {
  await setApiUrl(service.url);
  const device = { platform: "android" as const, name: "Phone", appVersion: "1.7.0" };
  const friend = new Device(
    service.service,
    await api.auth.login({ username: "p002", password: "password", device }),
  );
  const chat = friend.received("snapshot")[0].conversations[0].id;
  await page.waitForTimeout(1000); // the friend comes online

  const before = await page.evaluate(() => timesWorded);
  friend.say(chat, "Anybody there?");
  await page.getByText("Anybody there?").first().waitFor();
  await page.waitForTimeout(1000);
  return (await page.evaluate(() => timesWorded)) - before;
}

/** In the page: each row that is drawn words one time of day. */
function countWordedTimes() {
  const { prototype } = Intl.DateTimeFormat;
  const format = Object.getOwnPropertyDescriptor(prototype, "format")!.get!;
  Object.assign(window, { timesWorded: 0 });
  Object.defineProperty(prototype, "format", {
    get(this: Intl.DateTimeFormat) {
      const word = format.call(this);
      return (date: Date) => {
        Object.assign(window, { timesWorded: timesWorded + 1 });
        return word(date);
      };
    },
  });
}

async function plainTexts(): Promise<string> {
  const { outputFiles } = await build({
    entryPoints: ["bench/browser/plainTexts.jsx"],
    bundle: true,
    write: false,
    minify: true,
    jsx: "automatic",
    define: { "process.env.NODE_ENV": '"production"' },
  });
  return outputFiles[0].text;
}

async function frameGap(page: Page): Promise<number> {
  await page.bringToFront();
  await page.evaluate(() => {
    for (const element of document.querySelectorAll("*")) element.scrollTop = element.scrollHeight;
  });
  await page.waitForTimeout(1000);
  const gaps = await page.evaluate(() => probes.frameGaps(3));
  return gaps.sort((a, b) => a - b)[Math.floor(0.95 * gaps.length)];
}

function middleOf(values: number[]): number {
  return values.sort((a, b) => a - b)[Math.floor(values.length / 2)];
}
