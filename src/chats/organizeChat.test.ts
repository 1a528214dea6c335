/*
 * Runs organizeChat and clearChat with the real database and sync engine of one phone, Ana's,
 * against a service that is started once for all tests. Ben acts from a second device, so what he
 * does reaches Ana only through sync. Each test gets a new group and waits until the phone has it.
 * Late refusals and lost answers are staged by replacing a single API call, and the outcome is
 * read from the phone's own tables.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { type Device, logIn, startService } from "../../service/testing/people";
import { db } from "../db/connection";
import { getConversation, isAnyListed } from "../db/conversationQueries";
import { listMessages } from "../db/messageQueries";
import { messages } from "../db/schema/chats";
import { ApiError, setApiToken } from "../foundation/api";
import { api } from "../foundation/endpoints";
import type { OrganizeRequest } from "../model/conversations";
import { uuidv7 } from "../model/ids";
import { setConnectionParts, startEngine, stopEngine } from "../sync/connection";
import { useConnectionStore } from "../sync/connectionStore";
import { useDraftStore } from "../sync/drafts";
import { testConnectionParts } from "../sync/testing/testDependencies";
import { clearChat } from "./clearChat";
import { organizeChat } from "./organizeChat";

let service: Awaited<ReturnType<typeof startService>>;
let ana: Awaited<ReturnType<typeof api.auth.login>>;
let ben: Device;
let chat: string;

beforeAll(async () => {
  setConnectionParts(testConnectionParts);
  service = await startService();
  // Ana's device is skipped: the app under test plays that part, with the token and user from the
  // login below.
  [, ben] = await service.join("ana", "ben");
  ana = await logIn("ana");
});

beforeEach(async () => {
  chat = (await ben.api.conversations.createGroup({ name: "Trip", memberIds: [ana.user.id] })).id;
  setApiToken(ana.token);
  startEngine({ token: ana.token, meId: ana.user.id });
  // keepChat returns without asking the service when the chat isn't in the database, so a test
  // that began sooner would change nothing.
  await expect.poll(() => getConversation(db, chat)).toBeDefined();
});

afterAll(async () => {
  stopEngine();
  await service.close();
});

/** Which marks the chat has on this phone. */
function marks() {
  const { pinnedAt, archivedAt, favoriteAt, markedUnread } = getConversation(db, chat)!;
  // Times and the boolean count alike, as set or not. The names come out in this fixed order,
  // which lets the tests compare whole lists.
  return Object.entries({
    pinned: pinnedAt,
    archived: archivedAt,
    favorite: favoriteAt,
    unread: markedUnread,
  })
    .filter(([, isSet]) => isSet)
    .map(([mark]) => mark);
}

const organize = (change: OrganizeRequest) => organizeChat(chat, change, ana.user.id);

/** The service refuses the next change, once the answer is called. */
function refuseNext() {
  // Does nothing until the replaced call has been made, since only then is there a promise to
  // reject.
  let refuse = () => {};
  // Holds for one call. Two calls of refuseNext queue up, and the change after them reaches the
  // service again.
  vi.spyOn(api.conversations, "organize").mockImplementationOnce(
    () =>
      new Promise((_, reject) => {
        refuse = () => reject(new ApiError(0, "network", "Could not reach the server"));
      }),
  );
  // Looks the variable up when called; returning `refuse` itself would hand out the empty function
  // from above.
  return () => refuse();
}

// In the first row the pin is shown, then archiving sets archivedAt and empties pinnedAt. When the
// pin is refused, neither mark still holds what the pin wrote, so nothing is taken back and
// "archived" stays.
test.each<[OrganizeRequest, OrganizeRequest, string[]]>([
  [{ pinned: true }, { archived: true }, ["archived"]],
  [{ archived: true }, { favorite: true }, ["favorite"]],
  [{ favorite: true }, { favorite: false }, []],
  [{ unread: true }, { pinned: true }, ["pinned"]],
])("%j, refused late, leaves %j alone", async (refused, accepted, left) => {
  const refuse = refuseNext();
  // Not awaited: the mark is written before the request goes out, so the refused change is already
  // in the row when the accepted one starts.
  const late = organize(refused);
  await organize(accepted);
  refuse();
  await expect(late).rejects.toThrow("Could not reach the server");
  expect(marks()).toEqual(left);
});

// Archiving empties the pin, and pinning again writes a new time. The first refusal finds both
// marks overwritten and leaves them. The second finds its own values and puts back what the
// service last confirmed, which is the first pin.
test("what was there before comes back, also when two changes are refused", async () => {
  await organize({ pinned: true });
  const refusals = [refuseNext(), refuseNext()];
  const changes = [organize({ archived: true }), organize({ pinned: true })];
  expect(marks()).toEqual(["pinned"]);
  for (const refuse of refusals) refuse();
  await Promise.allSettled(changes);
  expect(marks()).toEqual(["pinned"]);
});

test.each<[OrganizeRequest, OrganizeRequest, string[]]>([
  [{ archived: true }, { archived: false }, []],
  [{ unread: true }, { unread: false }, []],
  [{ favorite: false }, { favorite: true }, ["favorite"]],
])("after %j, %j holds when only its answer got lost", async (before, change, left) => {
  // The service's word on the change and Ben's message both come over the connection, so it has to
  // be up before the answer is lost.
  await expect.poll(() => useConnectionStore.getState().state).toBe("synced");
  await organize(before);
  const { organize: reallyOrganize } = api.conversations;
  // The service does carry out the change and only the answer turns into an error. By then the
  // watcher has taken the service's own word as confirmed, so taking back writes the new state,
  // not the old one.
  vi.spyOn(api.conversations, "organize").mockImplementationOnce(async (...request) => {
    await reallyOrganize(...request);
    // Once this has come, so has everything that the service said before.
    const lastSeq = () => getConversation(db, chat)?.lastSeq ?? 0;
    const known = lastSeq();
    ben.say(chat, "Hello");
    await expect.poll(lastSeq).toBeGreaterThan(known);
    throw new ApiError(0, "network", "Could not reach the server");
  });
  await expect(organize(change)).rejects.toThrow("Could not reach the server");
  expect(marks()).toEqual(left);
});

test("a page that a proxy sends in the service's place takes the change back", async () => {
  // The request succeeds here and storing the answer throws. That happens in the same promise
  // chain as a refusal, so the mark is taken back in the same way.
  vi.spyOn(api.conversations, "organize").mockResolvedValueOnce({} as never);
  await expect(organize({ pinned: true })).rejects.toThrow("did not answer like a Tolvex server");
  expect(marks()).toEqual([]);
});

// Unpinning and archiving both write null to pinnedAt, so comparing values can't show that
// something newer came. What keeps the pin away is the confirmed state, which by then follows the
// answer to archiving.
test("an unpinned chat that was archived meanwhile does not get its pin back", async () => {
  await organize({ pinned: true });
  const refuse = refuseNext();
  const late = organize({ pinned: false });
  await organize({ archived: true });
  refuse();
  await expect(late).rejects.toThrow();
  expect(marks()).toEqual(["archived"]);
});

/** The notice that somebody got it. */
function addSharedPast() {
  const content = { type: "system", event: "member.added", userId: ben.userId, history: true };
  const message = { conversationId: chat, senderId: ben.userId, kind: "system", content } as const;
  // Goes straight into this phone's table, so a test decides exactly when the notice is there.
  db.insert(messages)
    .values({ ...message, id: uuidv7(), seq: 1, clientTs: 1 })
    .run();
}

test("a notice of the shared past stays when it comes while the chat is being cleared", async () => {
  const { clear } = api.conversations;
  vi.spyOn(api.conversations, "clear").mockImplementationOnce((...asked) => {
    // At this point clearChat has begun but the service hasn't been asked, so the notice belongs
    // to what comes during the clearing.
    addSharedPast();
    return clear(...asked);
  });
  await clearChat(chat, ana.user.id);
  expect(listMessages(db, chat, { limit: 9 })).toHaveLength(1);
});

test("clearing takes all that was ever written in the chat, also what never left, and not what comes next", async () => {
  ben.say(chat, "Old");
  const lastSeq = () => getConversation(db, chat)?.lastSeq ?? 0;
  // Nothing is awaited since Ben wrote, so lastSeq is still the number before "Old", and one more
  // is the number to wait for.
  const old = lastSeq() + 1;
  await expect.poll(lastSeq).toBeGreaterThanOrEqual(old);
  const content = { type: "text", text: "Not sent" };
  const failed = { conversationId: chat, senderId: ana.user.id, kind: "text", status: "failed" } as const;
  // Clearing by time alone would leave this message behind, as it lies an hour ahead and has no
  // number from the service either.
  const clientTs = Date.now() + 3_600_000; // the phone's clock was wrong, and has been put right
  db.insert(messages)
    .values({ ...failed, id: uuidv7(), content, clientTs })
    .run();
  addSharedPast();
  useDraftStore.getState().set(chat, { text: "Not finished", replyToId: null });

  // With `true` the chat also leaves the list, until "New" brings it back below.
  await clearChat(chat, ana.user.id, true);
  expect(getConversation(db, chat)).toMatchObject({ clearedSeq: lastSeq(), removedSeq: lastSeq() });
  expect(isAnyListed(db, [chat])).toBe(false);
  expect(useDraftStore.getState().byConversation).toEqual({});

  ben.say(chat, "New");
  const texts = () => listMessages(db, chat, { limit: 9 }).map(({ message }) => message.content.text);
  // The exact list shows that "Old", the unsent text and the notice are gone. Unlike in the test
  // before, the notice was there when clearing began.
  await expect.poll(texts).toEqual(["New"]);
  expect(isAnyListed(db, [chat])).toBe(true);
});
