import { expect, test } from "vitest";
import {
  compatEvent,
  compatFrame,
  compatHistory,
  compatMessage,
  NIL_UUID,
  UNDERSTANDS_1_0,
  UNDERSTANDS_1_1,
  UNDERSTANDS_1_3,
  UNDERSTANDS_1_4,
  UNDERSTANDS_1_6,
  UNDERSTANDS_CURRENT,
  type Understands,
  understandsFor,
} from "./compat";
import { ConversationEvent } from "./events";
import { compareVersions } from "./versions";

const at = "2026-03-01T10:00:00.000Z";
const sealed = { e2ee: 1 };
const noop = { type: "noop" };

test.each([
  ["1.6.10", "1.6.4", 1],
  ["1.6.3", "1.10.0", -1],
  ["1.2", "1.2.0", 0],
  ["1.2.3-beta.4", "1.2.3+7", 0],
  [undefined, "0.0.0", 0],
])("version %s against %s is %i", (a, b, order) => {
  expect(compareVersions(a, b)).toBe(order);
});

test.each([
  ["1.0.7", UNDERSTANDS_1_0],
  ["1.1.0", UNDERSTANDS_1_1],
  ["1.2.9", UNDERSTANDS_1_3],
  ["1.3.0", UNDERSTANDS_1_3],
  ["1.4.2", UNDERSTANDS_1_4],
  ["1.5.0", UNDERSTANDS_1_6],
  ["1.6.3", UNDERSTANDS_1_6],
  ["1.6.4", UNDERSTANDS_CURRENT],
  ["1.7.0", UNDERSTANDS_CURRENT],
  ["1.10.0", UNDERSTANDS_CURRENT],
  ["1.0", UNDERSTANDS_CURRENT],
  ["2.0.0", UNDERSTANDS_CURRENT],
  [undefined, UNDERSTANDS_CURRENT],
])("what version %s understands", (version, set) => {
  expect(understandsFor(version)).toBe(set);
});

test.each<[Understands, string, object, string]>([
  [UNDERSTANDS_1_0, "poll", { question: "When?" }, "📊 When? · update Tolvex to see it"],
  [UNDERSTANDS_1_0, "poll", sealed, "Waiting for this message · update Tolvex to see it"],
  [UNDERSTANDS_1_0, "viewonce", { media: "video" }, "🎥 View-once video · update Tolvex to open it"],
  [UNDERSTANDS_1_6, "callplan", sealed, "📅 Scheduled call · update Tolvex to see it"],
  [UNDERSTANDS_CURRENT, "hologram", {}, "Message · update Tolvex to see it"],
])("a message of an unknown kind names itself (%#)", (set, kind, content, text) => {
  const message = { id: "m", kind, content };
  expect(compatMessage(message, set)).toEqual({ id: "m", kind: "text", content: { type: "text", text } });
  expect(message).toEqual({ id: "m", kind, content });
  expect(compatMessage({ ...message, deletedAt: at }, set)).toMatchObject({ kind: "text", content: {} });
});

test("an event that is not understood keeps its place and changes nothing", () => {
  const head = { conversationId: NIL_UUID, seq: 7, createdAt: at };
  const placeholder = {
    ...head,
    actorId: null,
    type: "reaction.removed",
    messageId: NIL_UUID,
    userId: NIL_UUID,
    emoji: "·",
  };
  const vote = { ...head, type: "reaction.added", emoji: "poll:a" };

  expect(compatEvent({ ...head, type: "message.sung", song: "la" }, UNDERSTANDS_CURRENT)).toEqual(
    placeholder,
  );
  expect(ConversationEvent.parse(placeholder)).toEqual(placeholder);
  expect(compatEvent(vote, UNDERSTANDS_1_0)).toEqual(placeholder);
  expect(compatEvent(vote, UNDERSTANDS_1_1)).toBe(vote);
  const edit = { ...head, type: "message.edited", content: { type: "poll" } };
  expect(compatEvent(edit, UNDERSTANDS_1_0)).toBe(edit);
});

test.each<[string, object, Understands, Understands | null]>([
  ["a text moment", { type: "moment.posted", moment: { blobId: null } }, UNDERSTANDS_1_3, UNDERSTANDS_1_1],
  [
    "a sealed moment",
    { type: "moment.posted", moment: { blobId: "b", sealed } },
    UNDERSTANDS_1_6,
    UNDERSTANDS_1_4,
  ],
  ["a moment's key", { type: "moment.key" }, UNDERSTANDS_1_6, UNDERSTANDS_1_4],
  ["a call's key", { type: "call.key" }, UNDERSTANDS_1_4, UNDERSTANDS_1_3],
  ["a plain live share", { type: "live.share" }, UNDERSTANDS_1_0, null],
  ["a sealed live share", { type: "live.share", sealed }, UNDERSTANDS_1_6, UNDERSTANDS_1_4],
  ["a sealed position", { type: "location.sealed" }, UNDERSTANDS_1_6, UNDERSTANDS_1_4],
  ["a frame of the future", { type: "hologram" }, UNDERSTANDS_1_0, null],
])("%s reaches the versions that understand it", (_name, frame, understands, tooOld) => {
  expect(compatFrame(frame, understands)).toBe(frame);
  if (tooOld) expect(compatFrame(frame, tooOld)).toEqual(noop);
});

test("a snapshot is degraded in a copy", () => {
  const snapshot = {
    type: "snapshot",
    me: { id: "me" },
    conversations: [
      {
        members: [{ role: "owner" }, { role: "admin" }],
        lastMessage: { kind: "game", content: { game: "coin" } },
      },
      null,
    ],
    moments: [{ blobId: null }, { blobId: "b" }],
    liveShares: [{ sealed }, {}],
  };
  const before = structuredClone(snapshot);

  expect(compatFrame(snapshot, UNDERSTANDS_1_1)).toEqual({
    type: "snapshot",
    me: { id: "me" },
    conversations: [
      {
        members: [{ role: "owner" }, { role: "member" }],
        lastMessage: {
          kind: "text",
          content: { type: "text", text: "🪙 Tossed a coin · update Tolvex to see it" },
        },
      },
      null,
    ],
    moments: [{ blobId: "b" }],
    liveShares: [{}],
  });
  expect(compatFrame(snapshot, UNDERSTANDS_CURRENT)).toEqual(before);
  expect(snapshot).toEqual(before);
});

test("a history page loses what an old version cannot read", () => {
  const page = {
    messages: [{ kind: "text" }, { kind: "hologram" }],
    reactions: [{ emoji: "👍" }, { emoji: "rsvp:going" }],
    sealedReactions: [sealed],
    hasMore: true,
  };
  expect(compatHistory(page, UNDERSTANDS_1_0)).toMatchObject({
    messages: [{ kind: "text" }, { kind: "text", content: { type: "text" } }],
    reactions: [{ emoji: "👍" }],
    sealedReactions: [],
    hasMore: true,
  });
  const current = compatHistory(page, UNDERSTANDS_CURRENT);
  expect([current.reactions, current.sealedReactions]).toEqual([page.reactions, page.sealedReactions]);
});
