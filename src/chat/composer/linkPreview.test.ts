/*
 * Tests link previews from finding the link in a text to parsing the page. The fetching tests run
 * against a real HTTP server on this machine, which a test starts with serve and the hook after it
 * shuts down. The parsing tests hand strings straight to the parser, among them very large ones
 * that must be read within a limit of processor time.
 */
import { createServer, type RequestListener, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, expect, test } from "vitest";
import { fetchLinkPreview, firstUrl } from "./linkPreview";
import { decodeEntities, parseLinkPreview, resolveUrl } from "./parseLinkPreview";

let server: Server | null = null;

// Some listeners never finish their answer, so open connections are cut as well; close alone would
// wait for them.
afterEach(() => {
  server?.closeAllConnections();
  server?.close();
});

/**
 * Port 0 lets the system pick a free one, which can be read from address() only once the server
 * listens.
 */
async function serve(listener: RequestListener): Promise<string> {
  server = createServer(listener);
  await new Promise<void>((ready) => server?.listen(0, "127.0.0.1", ready));
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

/**
 * Mixes ways of writing a tag: capitals, single quotes, a value without quotes, entities and a run
 * of blanks. The title element loses to og:title.
 */
const PAGE = `<html><head><title>Ignored</title>
  <meta property="og:title" content="Fish &amp; chips">
  <META content='A&#39;s   best' name=Description >
  <meta property="og:site_name" content="Harbour">
  <meta property="og:image" content="cover.jpg"></head></html>`;
const HTML = { "content-type": "text/html; charset=utf-8" };

test("reads what a page says of itself, where it was finally found", async () => {
  const site = await serve((request, answer) => {
    if (request.url === "/old") answer.writeHead(302, { location: "/news/story?from=old" }).end();
    else answer.writeHead(200, HTML).end(PAGE);
  });
  // The address is the one after the redirect. The picture is resolved against its folder, /news/,
  // and the query plays no part.
  expect(await fetchLinkPreview(`${site}/old`)).toEqual({
    url: `${site}/news/story?from=old`,
    title: "Fish & chips",
    description: "A's best",
    siteName: "Harbour",
    imageUrl: `${site}/news/cover.jpg`,
  });
});

test("uses the beginning of a page that never ends, and hangs up", async () => {
  // Resolved when the server sees the connection close. Awaiting it below proves that the client
  // really let go; otherwise the test would run into its timeout.
  const hungUp = Promise.withResolvers<void>();
  const site = await serve((_, answer) => {
    answer.on("close", hungUp.resolve);
    answer.writeHead(200, HTML).write(PAGE);
    const goOn = () => {
      // Writes until the buffer is full and write returns false; the drain event then starts it
      // again.
      while (answer.write(" ".repeat(16_384)));
    };
    answer.on("drain", goOn);
    goOn();
  });
  expect((await fetchLinkPreview(site, { maxBytes: 100_000 }))?.title).toBe("Fish & chips");
  await hungUp.promise;
});

test.each<[string, RequestListener]>([
  ["an error", (_, answer) => answer.writeHead(404, HTML).end(PAGE)],
  [
    "another kind of file",
    (_, answer) => answer.writeHead(200, { "content-type": "application/json" }).end(PAGE),
  ],
  ["too long a page", (_, answer) => answer.writeHead(200, { ...HTML, "content-length": 5000 }).write(PAGE)],
  ["an answer that stops halfway", (_, answer) => void answer.writeHead(200, HTML).write(PAGE)],
  ["no answer at all", () => {}],
])("has no preview for %s", async (_, listener) => {
  // The limit of 4999 bytes is one below the announced 5000, so that page is refused by its
  // header. The two answers that never come or never end are cut off by the 200 ms timeout.
  const site = await serve(listener);
  expect(await fetchLinkPreview(site, { timeoutMs: 200, maxBytes: 4999 })).toBeNull();
});

test("ends with the link it was for", async () => {
  const request = new AbortController();
  // Aborts once the request has arrived, thus in the middle of the fetch, and sends no answer.
  const site = await serve(() => request.abort());
  expect(await fetchLinkPreview(site, { signal: request.signal })).toBeNull();
});

// Each page is about a million characters long and repeats something that would make a
// backtracking or restarting search take quadratic time.
test.each([
  ["meta tags without an end", "<meta ".repeat(170_000)],
  ["meta tags with one end", `${"<meta ".repeat(170_000)}>`],
  ["titles without an end", "<title>".repeat(140_000)],
  ["a tag of one endless name", `<meta ${"a".repeat(1_000_000)}>`],
  ["a tag of names and quotes", `<meta ${`a="b' `.repeat(160_000)}>`],
  ["a title of references", `<title>${"&a".repeat(500_000)}</title>`],
  ["a title of blanks", `<title>${" ".repeat(1_000_000)}x</title>`],
])("reads a page made to hang the app: %s", (_, page) => {
  // Counts the processor time of this thread, in microseconds, so that waiting for other work
  // doesn't add to it. The limit is one second.
  const before = process.threadCpuUsage();
  parseLinkPreview(page, "https://a.example");
  expect(process.threadCpuUsage(before).user).toBeLessThan(1_000_000);
});

test("the first tag of a name holds, and an empty one makes way for the next name", () => {
  const page = `<meta property="og:title" content=""><meta property="og:title" content="Late">
    <meta name="twitter:title" content="Short"><meta property="og:image" content="data:image/png;base64,AA">`;
  // The empty og:title already holds its name, so "Late" is never stored, and the blank content
  // sends the search on to twitter:title. The data: picture is dropped as it is no web address.
  expect(parseLinkPreview(page, "https://a.example")).toEqual({ url: "https://a.example", title: "Short" });
  expect(parseLinkPreview('<meta property="og:image" content="/a.jpg">', "https://a.example")).toBeNull();
  expect(parseLinkPreview("<title>A</title>", "https://a.example/b/")).not.toHaveProperty("imageUrl");
});

test("cuts texts to what a message may hold", () => {
  const titleOf = (length: number) => parseLinkPreview(`<title>${"x".repeat(length)}</title>`, "")?.title;
  expect(titleOf(300)).toBe("x".repeat(300));
  // 299 letters and the ellipsis make exactly the 300 allowed.
  expect(titleOf(301)).toBe(`${"x".repeat(299)}…`);
});

// What can't be decoded stays as written: unknown names, zero, and 1114112, which is one above the
// last code point, 0x10ffff.
test.each([
  ["&AMP;&#39;&#x27;&nbsp;.", "&'' ."],
  ["&copy; &constructor; &#0; &#1114112;", "&copy; &constructor; &#0; &#1114112;"],
])("decodes %s", (written, text) => expect(decodeEntities(written)).toBe(text));

test.each([
  ["/a.jpg", "https://b.example/a.jpg"],
  [" a.jpg ", "https://b.example/news/a.jpg"],
  ["//c.example/a.jpg", "https://c.example/a.jpg"],
  ["data:image/png", "data:image/png"],
])("finds the picture %s", (written, address) => {
  // The slashes in the query must not count as folders: the relative picture belongs in /news/.
  expect(resolveUrl(written, "https://b.example/news/story?a=/b/")).toBe(address);
});

test.each([
  ["see www.a.example, or b.example", "https://www.a.example"],
  ["HTTP://a.example/(b)", "HTTP://a.example/(b)"],
  ["no link", null],
])("finds the link of %j", (text, link) => expect(firstUrl(text)).toBe(link));
