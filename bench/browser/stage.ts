import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { build } from "esbuild";
import { type BrowserContext, chromium, type Page } from "playwright-core";
import { createService } from "../../service/createService";

export interface Stage {
  service: Awaited<ReturnType<typeof createService>>;
  /** A browser of its own, with its files on disk: without, SQLite would be many times slower. */
  phone(name: string): Promise<Page>;
}

/** How much slower a middling phone is than this machine. */
const SLOWDOWN = 4;

/** The app as people get it, on a service of its own. Its pages have `pageProbes.ts` under the name `probes`. */
export async function onStage(play: (stage: Stage) => Promise<void>) {
  const service = await createService({ port: 0, dataDir: null, test: true, pages: process.env.PAGES });
  const profiles = mkdtempSync(join(tmpdir(), "tolvex-bench-"));
  const contexts: BrowserContext[] = [];
  const script = await probesScript();
  const phone = async (name: string) => {
    const context = await chromium.launchPersistentContext(join(profiles, name), {
      executablePath: process.env.CHROME,
      args: ["--no-sandbox"],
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
export async function slowDown(page: Page) {
  const session = await page.context().newCDPSession(page);
  await session.send("Emulation.setCPUThrottlingRate", { rate: SLOWDOWN });
}

/** The value under which that part of all values lies: 0.5 for the middle one. */
export function partOf(values: number[], part: number): number {
  return [...values].sort((a, b) => a - b)[Math.ceil(part * values.length) - 1];
}

async function probesScript(): Promise<string> {
  const { outputFiles } = await build({
    entryPoints: ["bench/browser/pageProbes.ts"],
    bundle: true,
    write: false,
    format: "iife",
    globalName: "probes",
  });
  // An init script runs in a function, where a constant is no property of the window.
  return `${outputFiles[0].text}\nwindow.probes = probes;`;
}
