/*
 * Runs the GIF store, the search pages and the sending of a GIF against real local services whose
 * GIFs are small generated pictures in a temporary folder. The tests build on each other: the
 * first ends with a service that has GIFs and with its first page in the store, which the later
 * ones start from. Calls to the list endpoint are spied on, so that requests can be counted and
 * made to fail.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import { startService } from "../../service/testing/people";
import { api } from "../foundation/endpoints";
import { resolveStaged } from "../media-pipeline/staging";
import { readFile } from "../media-pipeline/testing/files";
import { GifPages } from "./GifPages";
import { checkGifs, gifColumns, gifMessage, gifSource, stageGif, useGifsStore } from "./gifs";
import { picture } from "./testing/pictures";

/**
 * Made while the module loads, so it exists before the pictures are written and before a service
 * is pointed at it.
 */
const folder = mkdtempSync(join(tmpdir(), "tolvex-gifs-"));
let service: Awaited<ReturnType<typeof startService>>;

beforeAll(async () => {
  // A page holds 24.
  for (let n = 10; n < 40; n++)
    writeFileSync(join(folder, `${n % 2 ? "cat" : "dog"}-${n}.webp`), picture(n, 30));
  service = await startService();
  const [ana] = await service.join("ana");
  ana.api;
});
afterAll(() => {
  rmSync(folder, { recursive: true });
  service.close();
});
// Gives the list endpoint back its own function, so each test counts calls from zero.
afterEach(() => vi.restoreAllMocks());

const titles = (pages: GifPages) => pages.state.getState().page?.gifs.map(({ title }) => title);

test("asks each service until it has said whether it has GIFs", async () => {
  // A plain error is no answer about GIFs, so availability stays null and the next check asks
  // again. Of the two checks at once, the second finds one under way; the last finds an answer.
  // That makes two requests for four checks.
  const list = vi.spyOn(api.gifs, "list").mockRejectedValueOnce(new Error("No network"));
  await checkGifs();
  expect(useGifsStore.getState().available).toBeNull();
  await Promise.all([checkGifs(), checkGifs()]);
  await checkGifs();
  expect([useGifsStore.getState().available, list.mock.calls]).toEqual([false, [[{}], [{}]]]);

  const other = await startService();
  other.service.settings.gifs = folder;
  const [ben] = await other.join("ben");
  ben.api;
  await checkGifs();
  expect(useGifsStore.getState()).toMatchObject({ available: true, trending: { next: 24 } });
  await service.close();
  // The later tests and the final closing then use the service that has GIFs.
  service = other;
});

test("shows the pages of the last search only", async () => {
  const list = vi.spyOn(api.gifs, "list");
  const pages = new GifPages();
  pages.search("");
  const trending = titles(pages);
  expect([trending?.length, trending?.[0]]).toEqual([24, "cat 11"]);
  await pages.loadMore();
  await pages.loadMore();
  // The first page came from the store, so the only request is for offset 24. With 30 of 30 shown,
  // the second call has nothing to load.
  expect([titles(pages)?.length, list.mock.calls]).toEqual([30, [[{ q: "", offset: 24, lang: "en" }]]]);

  for (const typed of ["c", "ca", "cat 1", "cat 1 "]) pages.search(typed);
  expect(titles(pages)).toHaveLength(30);
  await expect.poll(() => titles(pages)?.length).toBe(5);
  pages.search("dog");
  await pages.loadMore();
  pages.search(" ");
  expect(titles(pages)).toEqual(trending);
  await new Promise((resolve) => setTimeout(resolve, 500));
  // The two requests are the one for more and "cat 1": "dog" was replaced before it was asked for.
  // The wait gives a late answer time to show up.
  expect([titles(pages), list.mock.calls.length]).toEqual([trending, 2]);

  list.mockRejectedValueOnce(new Error("No network"));
  await pages.loadMore();
  await pages.loadMore();
  expect(pages.state.getState()).toMatchObject({ hasFailed: true, isLoading: false, page: { next: 24 } });
  await pages.retry();
  expect(titles(pages)).toHaveLength(30);

  list.mockRejectedValueOnce(new Error("No network"));
  pages.search("dog");
  await expect.poll(() => pages.state.getState().hasFailed).toBe(true);
  await pages.retry();
  expect(new Set(titles(pages)?.map((title) => title.slice(0, 3)))).toEqual(new Set(["dog"]));
});

test("a GIF is sent as it is, and the token goes to the service alone", async () => {
  const { gifs } = await api.gifs.list({});
  const { content, attachments } = gifMessage(await stageGif(gifs[0]));
  const size = picture(11, 30).length;
  expect(content).toMatchObject({
    gif: true,
    attachments: [{ mime: "image/webp", width: 11, height: 30, size }],
  });
  expect(attachments[0].upload).toMatchObject({ asIs: true, animated: true });
  expect((await readFile(resolveStaged(attachments[0].upload.uri))).length).toBe(size);

  // Put straight after the service's address, this path would lengthen its host name. It lacks the
  // leading slash, so "/" is used instead.
  const astray = { ...gifs[0].full, path: ".evil.example/a.webp" };
  expect(new URL(gifSource(astray).uri).origin).toBe(new URL(service.url).origin);
});

test("two columns grow at the same pace", () => {
  // Heights 1, 3, 1, 2, 2: the first goes left on a tie, the second right (1 to 3), the next two
  // left (4 to 3), the last right.
  const sizes = [1, 3, 1, 2, 2].map((height, index) => {
    const one = { path: "/", width: 1, height };
    return { id: `${index}`, title: "", preview: one, full: one };
  });
  expect(gifColumns(sizes).map((column) => column.map(({ id }) => id))).toEqual([
    ["0", "2", "3"],
    ["1", "4"],
  ]);
});
