/*
 * Checks what keepableContent leaves of message content that arrives from elsewhere. SENT holds
 * one well-formed content for each kind; the first test expects these back unchanged, the middle
 * ones try chosen limits and damaged members, and the last mixes SENT with the odd values of
 * STRANGE over 3000 rounds. Its results are held against the declared schemas, passed through
 * keepableContent again and given to previewText, so a change to one of these can show up here.
 */
import { expect, test } from "vitest";
import { z } from "zod";
import { Attachment, MessageContent } from "./content";
import { previewText } from "./contentRules";
import { uuidv7 } from "./ids";
import { LIMITS } from "./limits";
import { keepableContent } from "./receivedContent";

const photo = { blobId: uuidv7(), mime: "image/jpeg", size: 9, width: 4, height: 3 };
/**
 * The same file with a thumbnail and the members of an encrypted upload, so that both forms are
 * covered.
 */
const sealed = { ...photo, thumbBlobId: uuidv7(), key: "k", nonce: "n", thumbKey: "tk", thumbNonce: "tn" };
const person = { userId: uuidv7(), username: "ben", displayName: "Ben 🎂" };
/**
 * The outermost latitude and longitude, which must still be accepted.
 */
const place = { lat: 90, lng: -180 };
const at = "2027-01-01T19:00:00.000Z";

/** One of each kind, as the app sends them. */
const SENT: { [Kind in MessageContent["type"]]: Extract<MessageContent, { type: Kind }> } = {
  text: {
    ...{ type: "text", text: "@Ben https://example.com", contact: person },
    mentions: [{ userId: person.userId, name: "Ben" }],
    preview: { url: "https://example.com", title: "Example", siteName: "E", image: sealed },
  },
  image: { type: "image", attachments: [photo, sealed], caption: "*Both*", gif: true },
  video: { type: "video", attachments: [{ ...sealed, durationMs: 0 }], round: true },
  audio: { type: "audio", attachments: [{ ...photo, mime: "audio/mp4" }], waveform: [0, 0.5, 1] },
  location: { type: "location", ...place, label: "Here" },
  call: {
    ...{
      type: "call",
      callId: uuidv7(),
      kind: "video",
      startedBy: person.userId,
      startedAt: at,
      endedAt: at,
    },
    ...{ durationMs: 5, participants: [person.userId], missed: false, busy: [] },
  },
  sticker: { type: "sticker", pack: "photo", sticker: "s", emoji: "👩‍❤️‍💋‍👨", attachments: [photo] },
  poll: {
    ...{ type: "poll", question: "Which?", multiple: false, closesAt: at, anonymous: true, answer: "a" },
    options: ["a", "b"].map((id) => ({ id, text: id })),
  },
  meetup: { type: "meetup", title: "Lake", ...place, place: "Pier", at },
  file: { type: "file", attachments: [{ ...photo, name: "List.pdf" }], caption: "" },
  game: { type: "game", game: "wheel", options: ["Tea", "Coffee"] },
  countdown: { type: "countdown", title: "Holidays", at, emoji: "🏖️" },
  viewonce: { type: "viewonce", media: "video", attachments: [sealed] },
  callplan: { type: "callplan", title: "Sunday", at, kind: "voice", link: "https://example.com/#x" },
};

test.each(Object.entries(SENT))("a %s arrives as it was sent", (kind, content) => {
  // A member that no kind declares has to survive, nested values included. `toStrictEqual` would
  // also notice a member that was added as undefined.
  const fromLater = { ...content, later: { a: [1] } };
  expect(keepableContent(kind, fromLater)).toStrictEqual(fromLater);
});

test("a link may be as long as a text", () => {
  const content = { preview: { url: `https://example.com/${"x".repeat(3900)}`, title: "Example" } };
  expect(keepableContent("text", content)).toEqual(content);
});

test("words longer than anybody can write in the app are cut", () => {
  const endless = "*a* ".repeat(5000);
  // The second name belongs to no known kind, so the cut of `text` and `caption` must not depend
  // on recognising the kind. `title` comes through whole in both cases.
  for (const kind of ["text", "of a newer version"]) {
    const { text, caption, title } = keepableContent(kind, {
      text: endless,
      caption: endless,
      title: endless,
    });
    expect([text, caption]).toEqual(Array(2).fill(endless.slice(0, LIMITS.MAX_TEXT_CHARS)));
    expect(title).toBe(endless);
  }
});

test("a file keeps of what is said about it only what can be drawn", () => {
  const file = { blobId: uuidv7(), mime: "text/plain" };
  // Each value here is wrong for its member. The name contains a character that reverses the
  // direction of the text after it, and a line break; both are removed, leaving "atxt.exe".
  const strange = { width: -1, height: "tall", durationMs: 0.5, size: {}, key: [], name: "a\u202etxt.exe\n" };
  const later = "A newer version knows what this is";
  const path = { localUri: "file:///x", localThumbUri: "file:///y" };
  // An id that is no UUID costs the whole attachment, even when it is only the thumbnail's.
  const elsewhere = [
    { ...file, blobId: "../x" },
    { ...file, thumbBlobId: "../x" },
  ];
  const attachments = [{ ...file, ...strange, ...path, later }, ...elsewhere, file];
  const preview = { url: "https://example.com", image: { ...file, width: 0, ...path } };
  const content = { attachments, preview, e2ee: 1 };
  // `size` is filled in as 0 when it is missing or unusable, while other unusable members are left
  // out.
  const kept = { ...file, size: 0 };
  // Two of the four attachments remain. The local paths are gone from them and from the preview
  // image, and so is `e2ee`, but the unknown `later` stays.
  expect(keepableContent("image", content)).toStrictEqual({
    attachments: [{ ...kept, name: "atxt.exe", later }, kept],
    preview: { url: "https://example.com", image: kept },
  });
  // Two attachments were usable, yet a "file" message keeps a single one.
  expect(keepableContent("file", content).attachments).toHaveLength(1);
});

test("whatever somebody seals, each member is what its kind declares, or it isn't there", () => {
  // A fixed seed gives the same 3000 contents on every run, so a failure can be reproduced.
  const random = randomFrom(7);
  const pick = <Value>(list: readonly Value[]) => list[Math.floor(random() * list.length)];
  const members = Object.values(SENT).flatMap((content) => Object.entries(content));
  // "constructor" and "__proto__" exist on ordinary objects by inheritance, so a lookup by member
  // name could find something that no kind declares.
  const names = [...members.map(([name]) => name), "constructor", "__proto__", "e2ee"];
  // Returns a damaged copy: about one value in ten becomes an odd one, another one in ten a member
  // taken from some kind, and the rest are kept or entered, three levels deep at most.
  const strange = (value: unknown, levels = 3): unknown => {
    const chance = random();
    if (chance < 0.1) return pick(STRANGE);
    if (chance < 0.2) return pick(members)[1];
    if (levels === 0 || typeof value !== "object" || value === null) return value;
    // An entry may vanish or appear 25 times over, which puts lists beyond their permitted length.
    if (Array.isArray(value))
      return value.flatMap((entry) => Array(pick([0, 1, 1, 1, 25])).fill(strange(entry, levels - 1)));
    return Object.fromEntries(
      Object.entries(value).map(([name, member]) => [name, strange(member, levels - 1)]),
    );
  };
  const declared = MessageContent.options.map(({ shape }) => {
    const kind = shape.type.value;
    // Files may be missing or lack a name: the views say so.
    const attachments = z.array(Attachment).max(kind === "image" ? LIMITS.MAX_ATTACHMENTS_PER_MESSAGE : 1);
    // `partial` lets a member be missing but not wrong, which is the promise under test: what
    // doesn't fit is dropped and the message itself stays.
    return { kind, record: z.object({ ...shape, attachments }).partial() };
  });
  for (let round = 0; round < 3000; round++) {
    const { kind, record } = pick(declared);
    // A computed "__proto__" becomes an ordinary own member and doesn't set the prototype, so it
    // reaches the JSON below.
    const content = { ...SENT[kind], [pick(names)]: pick(STRANGE) };
    const entries = Object.entries(content).map(([name, member]) => [name, strange(member)]);
    // The round trip leaves just what JSON can carry, and gives repeated entries objects of their
    // own instead of one shared object.
    const arrived: Record<string, unknown> = JSON.parse(JSON.stringify(Object.fromEntries(entries)));

    const kept = keepableContent(kind, arrived);
    expect(record.safeParse(kept).error).toBeUndefined();
    // Cleaning what is already clean must change nothing, so content may pass through more than
    // once.
    expect(keepableContent(kind, kept)).toStrictEqual(kept);
    expect(kept).not.toHaveProperty("e2ee");
    // Whatever was dropped, a message must still have some words to show in a preview.
    expect(previewText(kind, kept)).not.toBe("");
  }
});

/**
 * Includes half of a surrogate pair, a date that has the right shape but doesn't exist, a hundred
 * options with the same id, and arrays nested 900 deep. It may stand below the tests because it is
 * read when they run; SENT is read while they are being declared and has to come first.
 */
const STRANGE: unknown[] = [
  ...[null, true, false, 0, -1, 0.5, 1, 1e308, "", " ", "\ud83d", "x".repeat(5000), "9999-99-99", [], {}],
  ...[[[]], [null], { url: {} }, { url: "u", title: {} }, Array(100).fill({ id: "a", text: "A" })],
  JSON.parse(`${"[".repeat(900)}${"]".repeat(900)}`),
];

function randomFrom(seed: number) {
  let state = seed;
  return () => {
    // `>>> 0` brings the state back to an unsigned 32-bit number, so the quotient is at least 0
    // and below 1, as `pick` needs for a valid index.
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return state / 2 ** 32;
  };
}
