import { expect, test, vi } from "vitest";
import { openDatabase } from "../db/openDatabase";
import { kv } from "../db/schema/queues";
import { createDraftStore, loadDrafts } from "./drafts";
import { createPresenceStore } from "./presence";
import { TestClock } from "./testing/TestClock";
import { createTypingStore } from "./typing";
import { createUploadStore } from "./uploadProgress";

const CHAT = "chat";

function draft(text: string) {
  return { text, replyToId: null };
}

test("a draft is written when the person pauses, at once when the app leaves", async () => {
  const { db } = openDatabase(":memory:");
  const clock = new TestClock();
  const drafts = createDraftStore(clock).getState();
  drafts.hydrate(db);
  for (const text of ["H", "He", "Hey"]) {
    drafts.set(CHAT, draft(text));
    await clock.advance(100);
  }
  await clock.advance(299);
  expect(loadDrafts(db)).toEqual({});
  await clock.advance(1);
  expect(loadDrafts(db)).toEqual({ [CHAT]: draft("Hey") });

  drafts.set(CHAT, draft("Hey you"));
  drafts.flush();
  expect(loadDrafts(db)).toEqual({ [CHAT]: draft("Hey you") });
  drafts.set(CHAT, draft("  "));
  await clock.advance(400);
  expect(loadDrafts(db)).toEqual({});

  drafts.set(CHAT, draft("of the last account"));
  drafts.reset();
  await clock.advance(400);
  expect(loadDrafts(db)).toEqual({});
});

test("a form opens as it was left, unless somebody has changed meanwhile what it corrects", () => {
  const { db } = openDatabase(":memory:");
  const opened = () => {
    const drafts = createDraftStore(new TestClock()).getState();
    drafts.hydrate(db);
    return drafts;
  };
  const before = opened();
  before.keepForm("poll", { form: { question: "Where?" }, first: { question: "" } });
  before.keepForm("welcome", { form: "Hi all", first: "Hi" });
  before.flush();

  const inNewerVersion = { question: "", isQuiz: false };
  expect(opened().keptForm("poll", inNewerVersion, false)).toEqual({ question: "Where?", isQuiz: false });
  expect(opened().keptForm("welcome", "Hi", true)).toBe("Hi all");
  expect(opened().keptForm("welcome", "Hello", true)).toBe("Hello");

  // With the chat, as its draft does.
  before.keepForm("poll trip", { form: "Where?", first: "" });
  before.clear("trip");
  before.flush();
  expect(opened().keptForm("poll trip", "", false)).toBe("");
});

test("damaged drafts are left out", () => {
  const { db } = openDatabase(":memory:");
  const values = {
    a: "not JSON",
    b: '{"text":5}',
    c: '{"text":5,"replyToId":"x","mentions":[{"userId":1}]}',
  };
  for (const [id, value] of Object.entries(values))
    db.insert(kv)
      .values({ key: `draft:${id}`, value })
      .run();
  expect(loadDrafts(db)).toEqual({ c: { text: "", replyToId: "x" } });
});

test("somebody counts as typing until six seconds after the last sign", async () => {
  const clock = new TestClock();
  const typing = createTypingStore(clock).getState();
  typing.set(CHAT, "ben", true);
  await clock.advance(4000);
  typing.set(CHAT, "ben", true);
  typing.set(CHAT, "carla", true);
  typing.set(CHAT, "carla", false);
  await clock.advance(5999);
  expect(typing.typingIn(CHAT)).toEqual(["ben"]);
  await clock.advance(1);
  expect(typing.typingIn(CHAT)).toEqual([]);
});

test("who hides is forgotten, and nobody is told what they know", () => {
  const presence = createPresenceStore();
  const uploads = createUploadStore();
  const told = vi.fn();
  presence.subscribe(told);
  uploads.subscribe(told);

  const ben = { userId: "ben", online: true, lastSeenAt: null };
  presence.getState().apply([ben, { ...ben, userId: "carla" }]);
  presence.getState().apply([{ ...ben }]);
  uploads.getState().set("photo", 0.333);
  uploads.getState().set("photo", 0.33);
  uploads.getState().set("other", null);
  expect(told).toHaveBeenCalledTimes(2);

  uploads.getState().set("photo", 1.2);
  expect(uploads.getState().progress).toEqual({ photo: 1 });
  presence.getState().apply([{ ...ben, hidden: true }]);
  expect(Object.keys(presence.getState().byUser)).toEqual(["carla"]);
  presence.getState().apply([], true);
  expect(presence.getState().byUser).toEqual({});
});
