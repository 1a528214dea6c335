import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { request } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { gunzipSync } from "node:zlib";
import { afterAll, beforeAll, expect, test } from "vitest";
import { createService } from "./createService";

const pages = mkdtempSync(join(tmpdir(), "tolvex-pages-"));
let service: Awaited<ReturnType<typeof createService>>;

beforeAll(async () => {
  service = await createService({ port: 0, dataDir: null, test: true, pages });
});
afterAll(async () => {
  await service.close();
  rmSync(pages, { recursive: true });
});

test("files are packed for browsers that take it, and follow a new build", async () => {
  write("index.html", "first build");
  expect(await load("/")).toEqual({ encoding: undefined, text: "first build" });
  expect(await load("/", "gzip, br")).toEqual({ encoding: "gzip", text: "first build" });
  write("index.html", "second build");
  expect(await load("/", "gzip, br")).toEqual({ encoding: "gzip", text: "second build" });
});

test("every other address is a screen of the app, also one that leads out of the folder", async () => {
  write("index.html", "the app");
  for (const path of ["/chat/7", "/..%2f..%2fetc%2fpasswd"]) {
    expect(await load(path)).toMatchObject({ text: "the app" });
  }
});

test("a page of an older build hears that its parts are gone", async () => {
  write("index.html", "the app");
  const { status } = await fetch(`${service.url}/_expo/static/js/web/Settings-0123.js`);
  expect(status).toBe(404);
});

function write(name: string, text: string) {
  writeFileSync(join(pages, name), text);
}

/** By hand: `fetch` unpacks by itself. */
function load(path: string, accepted?: string): Promise<{ encoding?: string; text: string }> {
  return new Promise((resolve, reject) => {
    const headers = accepted ? { "accept-encoding": accepted } : {};
    const asked = request(service.url + path, { headers }, async (response) => {
      const bytes = Buffer.concat(await response.toArray());
      const encoding = response.headers["content-encoding"];
      resolve({ encoding, text: String(encoding ? gunzipSync(bytes) : bytes) });
    });
    asked.on("error", reject).end();
  });
}
