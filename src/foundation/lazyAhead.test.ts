/*
 * Renders a part to a string once its load has ended, to show that the loaded component is drawn
 * directly and nothing suspends into the fallback.
 */
import { createElement, Suspense } from "react";
import { renderToString } from "react-dom/server";
import { expect, test } from "vitest";
import { lazyAhead } from "./lazyAhead";

test("what was loaded ahead is drawn at once, without a fallback", async () => {
  const [Part, loadAhead] = lazyAhead(async () => ({ default: () => "the part" }));
  await loadAhead();
  const page = createElement(Suspense, { fallback: "a fallback" }, createElement(Part));
  expect(renderToString(page)).toContain("the part");
});
