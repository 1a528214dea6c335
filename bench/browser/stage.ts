import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { build, type Plugin } from "esbuild";
import { type BrowserContext, chromium, type Page } from "playwright-core";
import { createService } from "../../service/createService";
import { Device, logIn } from "../../service/testing/people";
import { setApiUrl } from "../../src/foundation/serverAddress";
import type * as PageProbes from "./pageProbes";

/** On the page. */
declare const probes: typeof PageProbes;

export interface Stage {
  service: Awaited<ReturnType<typeof createService>>;
  /** A browser of its own, with its files on disk: without, SQLite would be many times slower. */
  phone(name: string, browserArgs?: readonly string[]): Promise<Page>;
}

/** A browser's made-up camera and microphone, which it gives without asking. */
export const MADE_UP_DEVICES = ["--use-fake-device-for-media-stream", "--use-fake-ui-for-media-stream"];

/** How much slower a middling phone is than this machine. */
const SLOWDOWN = 4;

/** The app as people get it, on a service of its own. Its pages have `pageProbes.ts` under the name `probes`. */
export async function onStage(play: (stage: Stage) => Promise<void>) {
  const pages = process.env.PAGES;
  const service = await createService({ port: 0, dataDir: null, test: true, allowsPlaying: true, pages });
  const profiles = mkdtempSync(join(tmpdir(), "tolvex-bench-"));
  const contexts: BrowserContext[] = [];
  // An init script runs in a function, where a constant is no property of the window.
  const script = `${await bundle("bench/browser/pageProbes.ts", "probes")}\nwindow.probes = probes;`;
  const phone = async (name: string, browserArgs: readonly string[] = []) => {
    const context = await chromium.launchPersistentContext(join(profiles, name), {
      executablePath: process.env.CHROME,
      args: ["--no-sandbox", ...browserArgs],
      viewport: { width: 412, height: 915 },
    });
    contexts.push(context);
    await context.addInitScript(script);
    return context.pages()[0] ?? (await context.newPage());
  };
  try {
    await play({ service, phone });
  } finally {
    for (const context of contexts) await context.close();
    await service.close();
    rmSync(profiles, { recursive: true, force: true });
  }
}

/** From here on the page has a phone's processor. */
export async function slowDown(page: Page, rate = SLOWDOWN) {
  const session = await page.context().newCDPSession(page);
  await session.send("Emulation.setCPUThrottlingRate", { rate });
}

/** The second account of the service's seeds, with a phone that needs no browser. */
export async function friendOnline({ service }: Stage) {
  await setApiUrl(service.url);
  const login = await logIn("p002");
  const friend = new Device(service.service, login);
  return { friend, chatId: friend.received("snapshot")[0].conversations[0].id };
}

/** The gap between frames that 95 of 100 stay under while a page scrolls, and beside it a list of plain rows. */
export async function scrollingGaps(
  page: Page,
  showPlain = showTexts,
): Promise<{ ms: number; floorMs: number }> {
  const plain = await page.context().newPage();
  await plain.setContent("");
  await showPlain(plain);
  await slowDown(plain);
  const gaps: number[] = [];
  const floors: number[] = [];
  // In turns, so that a busy moment of the machine meets both.
  for (let round = 0; round < ROUNDS; round++) {
    gaps.push(await scroll(page));
    floors.push(await scroll(plain));
  }
  return { ms: partOf(gaps, 0.5), floorMs: partOf(floors, 0.5) };
}

async function showTexts(plain: Page) {
  await plain.addScriptTag({ content: await bundle("bench/browser/plainTexts.jsx") });
}

const ROUNDS = 5;

async function scroll(page: Page): Promise<number> {
  await page.bringToFront();
  await page.evaluate(() => {
    for (const element of document.querySelectorAll("*")) element.scrollTop = element.scrollHeight;
  });
  await page.waitForTimeout(1000);
  return partOf(await page.evaluate(() => probes.frameGaps(3)), 0.95);
}

/** The value under which that part of all values lies: 0.5 for the middle one. */
export function partOf(values: number[], part: number): number {
  return [...values].sort((a, b) => a - b)[Math.ceil(part * values.length) - 1];
}

/**
 * What the page holds in memory for it, in MB. With what it has not yet cleared away, unless `clearsFirst`: after many
 * small files, that says more of the browser than of the app.
 */
export async function mostHeldDuring(
  page: Page,
  work: Promise<unknown>,
  { clearsFirst = false } = {},
): Promise<number> {
  const session = await page.context().newCDPSession(page);
  const held = async () => {
    if (clearsFirst) await session.send("HeapProfiler.collectGarbage");
    const { usedSize, backingStorageSize } = await session.send("Runtime.getHeapUsage");
    return (usedSize + backingStorageSize) / 1e6;
  };
  await session.send("HeapProfiler.collectGarbage");
  const before = await held();
  let most = before;
  let isOver = false;
  void work.finally(() => {
    isOver = true;
  });
  while (!isOver) {
    most = Math.max(most, await held());
    await page.waitForTimeout(clearsFirst ? 300 : 30);
  }
  return most - before;
}

export async function bundle(entry: string, globalName?: string): Promise<string> {
  const { outputFiles } = await build({
    entryPoints: [entry],
    bundle: true,
    write: false,
    format: "iife",
    globalName,
    jsx: "automatic",
    define: { "process.env.NODE_ENV": '"production"', "import.meta.url": "self.location.href" },
    resolveExtensions: [".web.ts", ".ts", ".tsx", ".mjs", ".js"],
    loader: { ".wasm": "dataurl" },
    plugins: [NO_BUILD_SETTINGS],
  });
  return outputFiles[0].text;
}

/** The app's own build writes them into this package, which does not load without. */
const NO_BUILD_SETTINGS: Plugin = {
  name: "no build settings",
  setup(build) {
    build.onResolve({ filter: /^expo-constants$/ }, ({ path }) => ({ path, namespace: "empty" }));
    build.onLoad({ filter: /.*/, namespace: "empty" }, () => ({ contents: "export default {}" }));
  },
};
