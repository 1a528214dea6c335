import { expect, test } from "vitest";
import { LIMITS } from "./limits";
import { keepableContent } from "./receivedContent";

test("words longer than anybody can write in the app are cut", () => {
  const endless = "*a* ".repeat(5000);
  const { text, caption, title } = keepableContent({ text: endless, caption: endless, title: "As it came" });
  expect([text, caption]).toEqual(Array(2).fill(endless.slice(0, LIMITS.MAX_TEXT_CHARS)));
  expect(title).toBe("As it came");
});
