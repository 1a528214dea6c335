/*
 * Runs the web file store and the staging of photos in a real browser, on a bare page without the
 * app. The modules are bundled into one script that a small local server puts into each page it
 * sends. `openPage` loads that page afresh and lets the store read what is kept, so calling it
 * twice in a test shows what outlives a reload. Values cross between page and test as plain
 * results of `evaluate`.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { build } from "esbuild";
import { type Browser, chromium, type Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type * as Staging from "../src/media-pipeline/staging";
import type * as FileStoreModule from "../src/platform/fileStore.web";

/** The modules on a page of their own. */
declare const store: typeof FileStoreModule & typeof Staging;

let browser: Browser;
let page: Page;
/**
 * `script` is declared further down, but it is only read when a request comes. A page asked for
 * before the bundle is ready waits for it.
 */
const server = createServer(async (_request, response) => {
  response.writeHead(200, { "content-type": "text/html" });
  response.end(`<script>${await script}</script>`);
});
/**
 * With .web.ts tried first, the import of fileStore leads to fileStore.web.ts. The bundle puts its
 * exports on a global called `store`, which is the name declared above for the type checker.
 */
const script = build({
  stdin: {
    contents: 'export * from "./src/platform/fileStore"; export * from "./src/media-pipeline/staging"',
    resolveDir: ".",
  },
  resolveExtensions: [".web.ts", ".ts", ".js"],
  bundle: true,
  write: false,
  format: "iife",
  globalName: "store",
}).then(({ outputFiles }) => outputFiles[0].text);

beforeAll(async () => {
  // Port 0 lets the system choose a free one, which `openPage` then reads from the server.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  browser = await chromium.launch({ executablePath: process.env.CHROME, args: ["--no-sandbox"] });
  page = await browser.newPage();
});
afterAll(async () => {
  await browser.close();
  server.close();
});

test("a page finds its files again, wherever they were moved", async () => {
  await openPage();
  const shown = await page.evaluate(async () => {
    const { fileStore } = store;
    const picked = URL.createObjectURL(new Blob(["picked"]));
    fileStore.move(picked, "documents/outbox/a");
    // The second move names the file by its address, not by its path, and still has to take it out
    // of the outbox.
    fileStore.move(picked, "cache/opened/a.jpg");
    fileStore.copy("cache/opened/a.jpg", "documents/stickers/a.jpg");
    const file = await fileStore.write("cache/opened/b.jpg");
    await file.append(new Uint8Array(3));
    await file.finish();
    fileStore.delete("cache/opened/b.jpg");
    return {
      isSame: fileStore.addressOf("cache/opened/a.jpg") === picked,
      left: fileStore.list("documents/outbox"),
    };
  });
  expect(shown).toEqual({ isSame: true, left: [] });
  // Of all these steps two files remain, the moved one and its copy, with one entry each.
  // Reloading before both entries are there would test too early.
  await page.waitForFunction(() => localStorage.length === 2);

  await openPage();
  const found = await page.evaluate(async () => {
    const { fileStore } = store;
    // Deletes the folder with the original, which the copy among the stickers has to outlive.
    fileStore.delete("cache/opened");
    const content = await (await fetch(fileStore.addressOf("documents/stickers/a.jpg"))).text();
    return {
      content,
      gone: fileStore.size("cache/opened/a.jpg"),
      missing: fileStore.size("documents/outbox/a"),
    };
  });
  expect(found).toEqual({ content: "picked", gone: null, missing: null });
});

test("a photo that could not be sent is still seen, and can be sent again", async () => {
  await openPage();
  const sent = await page.evaluate(async () => {
    const { fileStore, stagingFor, resolveStaged } = store;
    const picked = URL.createObjectURL(new Blob(["picked"]));
    // Fails after the photo has been staged, as when a later step goes wrong.
    const failure = (_staged: string) => {
      throw new Error("The disk is full");
    };
    try {
      stagingFor((stage) => failure(stage(picked, "first")));
    } catch {}
    // The address that was picked must still lead to the photo after the failure, or it could be
    // neither shown nor staged a second time.
    const stillShown = await (await fetch(picked)).text();
    const staged = stagingFor((stage) => stage(picked, "second"));
    return [stillShown, await (await fetch(resolveStaged(staged))).text(), fileStore.list("cache").length];
  });
  expect(sent).toEqual(["picked", "picked", 0]);
});

async function openPage() {
  // The address stays the same within a run, so the browser's storage carries over while the
  // page's memory starts empty.
  await page.goto(`http://localhost:${(server.address() as AddressInfo).port}/`);
  await page.evaluate(() => store.loadFiles());
}
