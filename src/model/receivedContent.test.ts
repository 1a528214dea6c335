import { expect, test } from "vitest";
import { uuidv7 } from "./ids";
import { LIMITS } from "./limits";
import { keepableContent } from "./receivedContent";

test("words longer than anybody can write in the app are cut", () => {
  const endless = "*a* ".repeat(5000);
  const { text, caption, title } = keepableContent({ text: endless, caption: endless, title: "As it came" });
  expect([text, caption]).toEqual(Array(2).fill(endless.slice(0, LIMITS.MAX_TEXT_CHARS)));
  expect(title).toBe("As it came");
});

test("a file keeps of what is said about it only what can be drawn", () => {
  const file = { blobId: uuidv7(), mime: "text/plain" };
  const strange = { width: -1, height: "tall", durationMs: 0.5, size: {}, key: [], name: "a\u202etxt.exe\n" };
  const { attachments, preview } = keepableContent({
    attachments: [{ ...file, ...strange, later: "A newer version knows what this is" }],
    preview: { url: "https://example.com", image: { ...file, width: 0, localUri: "file:///x" } },
  });
  expect(attachments).toEqual([
    { ...file, size: 0, name: "atxt.exe", later: "A newer version knows what this is" },
  ]);
  expect(preview).toMatchObject({ image: { ...file, size: 0 } });
});
