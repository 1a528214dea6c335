/*
 * Runs the queries for a chat's media, files and links against a real SQLite database in memory,
 * new for each test. Messages go in through addMessage and come back through the functions under
 * test, so SQL, JSON handling and filters are checked together. The number given to addMessage is
 * also the client time, so a larger one means newer.
 */
import { beforeEach, expect, test } from "vitest";
import type { AppDatabase } from "./handle";
import { openDatabase } from "./openDatabase";
import { filesIn, linksIn, mediaByChat, mediaIn, sharedCounts } from "./sharedContent";
import { addMessage } from "./testing/rows";

let db: AppDatabase;
beforeEach(() => {
  ({ db } = openDatabase(":memory:"));
});

const file = (blobId: string) => ({ blobId, mime: "image/jpeg" });
const blobs = (items: { attachment: { blobId: string } }[]) =>
  items.map(({ attachment }) => attachment.blobId);

test("finds the photos, videos and files that a chat shows, newest first", () => {
  const album = { attachments: [file("a1"), file("a2"), { blobId: 7 }] };
  addMessage(db, "album", 1, { kind: "image", content: album });
  addMessage(db, "film", 2, { kind: "video", content: { attachments: [file("film")] } });
  addMessage(db, "sheet", 3, { kind: "file", content: { attachments: [file("sheet")] } });
  addMessage(db, "deleted", 4, { kind: "image", content: {}, deletedAt: 5 });
  addMessage(db, "hidden", 5, { kind: "image", content: { attachments: [file("h")] }, hiddenLocally: true });
  addMessage(db, "elsewhere", 6, { kind: "image", conversationId: "other", content: album });
  addMessage(db, "odd", 7, { kind: "image", content: {} });
  addMessage(db, "once", 8, { kind: "viewonce", content: { attachments: [file("once")] } });

  // The album counts 3, the film 1, and the odd message 1 because it has no attachments array: 5
  // in all. The count includes the album's entry with a numeric blobId, which mediaIn leaves out
  // below.
  expect(sharedCounts(db, "chat")).toEqual({ media: 5, files: 1 });
  expect(sharedCounts(db, "none")).toEqual({ media: 0, files: 0 });
  expect(blobs(mediaIn(db, "chat"))).toEqual(["film", "a1", "a2"]);
  expect(mediaIn(db, "chat").map(({ kind }) => kind)).toEqual(["video", "image", "image"]);
  expect(blobs(mediaIn(db, "chat", 2))).toEqual(["film"]); // the odd one is a message too
  expect(blobs(filesIn(db, "chat"))).toEqual(["sheet"]);
  // Unlike the lists above, this map keeps hidden messages: its query checks deleted_at but not
  // hidden_locally.
  expect(mediaByChat(db).get("chat")).toContainEqual(file("h"));
});

test("a content that SQLite cannot parse does not keep the others from being counted", () => {
  const deep = JSON.parse(`${'{"a":'.repeat(1500)}1${"}".repeat(1500)}`);
  addMessage(db, "deep", 1, { kind: "image", content: deep });
  addMessage(db, "photo", 2, { kind: "image", content: { attachments: [file("p")] } });
  // Nesting of 1500 is beyond SQLite's JSON depth limit of 1000, so json_valid gives 0 and that
  // message counts as 1; the photo adds the other 1. Without the check, json_array_length would
  // fail the whole query.
  expect(sharedCounts(db, "chat").media).toBe(2);
});

test.each([
  ["See https://www.tide.example/today.", ["https://www.tide.example/today"]],
  ["(HTTP://a.example/x?y=1), then http://b.example!", ["HTTP://a.example/x?y=1", "http://b.example"]],
  ["https://a.example https://a.example", ["https://a.example"]],
  ["xhttps://a.example http://. www.a.example", []],
  [`http://${".".repeat(100_000)}`, []],
])("finds the web addresses in %.40j", (text, urls) => {
  // The dots need a last character that is no punctuation, so the pattern steps back through all
  // 100,000 of them before it gives up.
  addMessage(db, "m", 1, { content: { type: "text", text } });
  expect(linksIn(db, "chat").map(({ url }) => url)).toEqual(urls);
});

test("a link has the title of its card, and only of its own", () => {
  const text = "https://www.tide.example/a https://other.example/b";
  const preview = { url: "https://www.tide.example/a", title: "Tides" };
  addMessage(db, "m", 1, { content: { type: "text", text, preview } });
  expect(linksIn(db, "chat")).toMatchObject([
    { title: "Tides", site: "tide.example" },
    { title: null, site: "other.example" },
  ]);
  // The limit counts links, not messages: this single message holds two.
  expect(linksIn(db, "chat", 1)).toHaveLength(1);
});
