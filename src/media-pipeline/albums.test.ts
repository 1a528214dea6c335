/*
 * Checks how picked photos and videos become messages, and how such a message is later read back
 * as an album for paging and laid out as tiles. The sending tests run without a database: they
 * pass albumMessages a stage function that only rewrites the uri, so each result shows which
 * source it came from. The lookup test writes messages into an in-memory database and asks
 * findAlbum for single blob ids. Layout and labels are checked on plain numbers.
 */
import { expect, test } from "vitest";
import { openDatabase } from "../db/openDatabase";
import { addMessage } from "../db/testing/rows";
import { albumLayout, itemsLabel } from "./albumLayout";
import { albumMessages } from "./albumMessages";
import { findAlbum } from "./findAlbum";
import type { MediaToSend } from "./pickedMedia";

const photo = (uri: string, flags: Partial<MediaToSend> = {}): MediaToSend => ({
  ...{ kind: "image", uri, mime: "image/jpeg", width: 40, height: 30 },
  ...flags,
});
const video = (uri: string, flags: Partial<MediaToSend> = {}): MediaToSend => ({
  ...{ kind: "video", uri, mime: "video/mp4", width: 40, height: 30, durationMs: 1500 },
  ...flags,
});
const once = { viewOnce: true };

/** Each message as its files, with "+" for the caption and "<" for the reply. */
function sent(items: MediaToSend[], caption = " Look ") {
  // Staging hands the uri back unchanged, so localUri is still the letter given to photo() or
  // video(), and joining the letters shows which files share a message and in what order.
  return albumMessages("chat", items, { caption, replyToId: "answered" }, (source) => source).map(
    ({ kind, content, replyToId }) =>
      `${replyToId ? "<" : ""}${kind} ${content.attachments.map(({ localUri }) => localUri).join("")}${content.caption ? "+" : ""}`,
  );
}

// The reply goes to the first message whatever its kind, but the caption goes to the first group
// that is neither view-once nor round. With a view-once p before a, p gets "<" and a gets "+"; a
// lone round video drops the caption. Of 22 plain photos, the first 20 fill one album and the two
// marked x start the next.
test.each<[string, MediaToSend[], string[]]>([
  ["photos gather at the first one", [photo("a"), video("v"), photo("b")], ["<image ab+", "video v"]],
  ["a video keeps its place and takes the caption", [video("v"), photo("a")], ["<video v+", "image a"]],
  ["what opens once has no caption", [photo("p", once), photo("a")], ["<viewonce p", "image a+"]],
  [
    "what moves goes by itself",
    [photo("a"), photo("g", { isMoving: true }), photo("b")],
    ["<image ab+", "image g"],
  ],
  ["nor has a round video", [video("v", { round: true })], ["<video v"]],
  [
    "an album holds twenty",
    Array.from({ length: 22 }, (_, index) => photo(index < 20 ? "." : "x")),
    [`<image ${".".repeat(20)}+`, "image xx"],
  ],
])("%s", (_rule, items, messages) => {
  expect(sent(items)).toEqual(messages);
});

test("a message names its files by what stands for them until they are uploaded", () => {
  const thumb = { thumbUri: "t", thumbWidth: 4, thumbHeight: 3 };
  const stage = (source: string, id: string) => `${source} as ${id}`;
  const [plain, secret] = albumMessages(
    "chat",
    [video("v", thumb), video("w", { ...thumb, ...once })],
    {},
    stage,
  );
  // The placeholder id is made anew on each run, so it is read from the upload; the content must
  // carry the same id as its blobId, or the two could not be matched later.
  const [file] = plain.attachments;
  // Size is 0 because staging passes none on, and outgoingFile falls back to 0.
  expect(plain.content).toEqual({
    type: "video",
    attachments: [
      {
        ...{
          blobId: file.placeholderId,
          mime: "video/mp4",
          size: 0,
          width: 40,
          height: 30,
          durationMs: 1500,
        },
        localUri: `v as ${file.placeholderId}`,
        localThumbUri: `t as ${file.placeholderId}-thumb`,
      },
    ],
  });
  expect(file.upload).toMatchObject({ compress: true, purpose: "attachment" });
  expect(file.thumb).toMatchObject({ width: 4, height: 3, mime: "image/jpeg" });
  expect(secret.content).toMatchObject({ type: "viewonce", media: "video" });
  // Both videos were given a thumbUri; the view-once one must still go without its thumb, since
  // that would show the content before it is opened.
  expect(secret.attachments[0].thumb ?? null).toBeNull();
});

test("an album is found by any of its pictures, a lone file and a preview by themselves", () => {
  const { db, close } = openDatabase(":memory:");
  const file = (blobId: string, mime = "image/jpeg") => ({ blobId, mime });
  const preview = { url: "https://a.example", image: file("preview") };
  const add = (id: string, kind: "image" | "text" | "viewonce", content: object) =>
    addMessage(db, id, 1, { kind, content: { type: kind, ...content } });
  // The text file is no picture and is filtered out, which leaves "one" and "film", so film stands
  // at index 1.
  add("album", "image", {
    attachments: [file("one"), file("film", "video/mp4"), file("notes", "text/plain")],
  });
  add("link", "text", { text: "", preview });
  add("secret", "viewonce", { attachments: [file("once")] });

  expect(findAlbum(db, "film")).toMatchObject({
    index: 1,
    items: [{ kind: "image" }, { kind: "video", attachment: { blobId: "film" } }],
  });
  // A link preview's picture is not among the attachments, so it comes back as an album of one.
  expect(findAlbum(db, "preview")).toMatchObject({ index: 0, items: [{ attachment: preview.image }] });
  // The view-once message does hold "once" but is skipped. "%" finds nothing either: it must not
  // act as a wildcard that matches every message.
  expect([findAlbum(db, "once"), findAlbum(db, "nowhere"), findAlbum(db, "%")]).toEqual([null, null, null]);
  close();
});

// Tiles are x, y, width and height, with a gap of 2 between them: 149 + 2 + 149 fills the 300, and
// in the column of three 111.5 + 2 + 111.5 fills the 225. Five pictures still give four tiles, and
// the last number counts the one left over.
test.each([
  [1, 225, [[0, 0, 300, 225]], 0],
  [
    2,
    198,
    [
      [0, 0, 149, 198],
      [151, 0, 149, 198],
    ],
    0,
  ],
  [
    3,
    225,
    [
      [0, 0, 185, 225],
      [187, 0, 113, 111.5],
      [187, 113.5, 113, 111.5],
    ],
    0,
  ],
  [
    5,
    300,
    [
      [0, 0, 149, 149],
      [151, 0, 149, 149],
      [0, 151, 149, 149],
      [151, 151, 149, 149],
    ],
    1,
  ],
])("%i pictures on 300 points", (count, height, tiles, more) => {
  const layout = albumLayout(count, 300);
  expect([layout.height, layout.more]).toEqual([height, more]);
  expect(layout.tiles.map((tile) => [tile.x, tile.y, tile.width, tile.height])).toEqual(tiles);
});

test("a mix is named after both", () => {
  // Photos are counted first, then videos; a count of zero drops out of the label.
  expect([itemsLabel(1, 0), itemsLabel(0, 2), itemsLabel(2, 1)]).toEqual([
    ...["1 photo", "2 videos", "2 photos and 1 video"],
  ]);
});
