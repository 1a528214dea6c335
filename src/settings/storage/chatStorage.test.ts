import { expect, test } from "vitest";
import { storageByChat, usageWithout } from "./chatStorage";

test("chats come by what they keep, and what two of them hold goes from both at once", () => {
  const items = ["empty", "first", "second", "big"].map((id) => ({ conversation: { id } }));
  const media = new Map([
    ["empty", refs("elsewhere")],
    ["first", refs("shared", "shared")],
    ["second", refs("shared", "elsewhere")],
    ["big", refs("shared", "own")],
  ]);
  const usage = {
    total: 16,
    byBlob: new Map([
      ["shared", 10],
      ["own", 5],
      ["nobody's", 1],
    ]),
  };
  const shown = (cleared: string[]) => {
    const left = usageWithout(usage, new Set(cleared));
    const chats = storageByChat(items, media, left);
    return [left.total, ...chats.map(({ item, bytes }) => `${item.conversation.id} ${bytes}`)];
  };
  expect(shown([])).toEqual([16, "big 15", "first 10", "second 10"]);
  expect(shown(["shared"])).toEqual([6, "big 5"]);
});

function refs(...blobIds: string[]) {
  return blobIds.map((blobId) => ({ blobId, mime: "image/jpeg" }));
}
