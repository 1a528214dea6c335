/*
 * Checks which links `splitLinks` finds, where it cuts them off, and how `normalizeUrl` completes
 * one without a scheme.
 */
import { expect, test } from "vitest";
import { normalizeUrl, splitLinks } from "./textLinks";

test.each([
  ["see (https://en.a.b/wiki/Foo_(bar)). ok", ["https://en.a.b/wiki/Foo_(bar)"]],
  ["(https://a.b/c)", ["https://a.b/c"]],
  ["https://ab and HTTPS://abc", ["HTTPS://abc"]],
  ["www.ab. www... go to www.abc.x, then", ["www.abc.x"]],
  ["“https://a.bc/d”<https://e.fg>", ["https://a.bc/d", "https://e.fg"]],
  ["", []],
])("links in %j", (text, links) => {
  const runs = splitLinks(text);
  expect(runs.flatMap(({ url }) => url ?? [])).toEqual(links);
  // Plain runs and links together must give back every character; for "" that is the one empty
  // run.
  expect(runs.map((run) => run.text).join("")).toBe(text);
});

test("a link without a scheme opens safely", () => {
  expect([normalizeUrl("www.abc.x"), normalizeUrl("HTTP://a.b")]).toEqual([
    "https://www.abc.x",
    "HTTP://a.b",
  ]);
});
