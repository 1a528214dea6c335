/*
 * Guards the speed of the app's queries by their plans instead of by timing them. Each case runs
 * one query function on a small database while its statements are recorded; SQLite then explains
 * every recorded statement, and the test fails if a step reads a growing table whole. The number
 * of statements is fixed as well, so an extra round trip shows up here. Plans reveal a full read
 * even with two messages stored, so no large data set is needed.
 */
import { expect, test } from "vitest";
import { listCallHistory, recentCallsKey } from "./callQueries";
import { chatNotifications, ringsIn } from "./chatNotifications";
import { chatRights, chatSettings } from "./chatRights";
import {
  archiveSummary,
  chatTitles,
  getConversation,
  listConversations,
  totalUnread,
} from "./conversationQueries";
import type { AppDatabase } from "./handle";
import { answersFor, liveMeetups } from "./meetupQueries";
import {
  countPins,
  firstUnreadMessageId,
  getMessage,
  listMessages,
  listPins,
  listStarred,
  messagePosition,
  newestSeq,
  placeAfter,
} from "./messageQueries";
import { markCallsSeen, missedCallsSince } from "./missedCalls";
import { activeMemberIds, allMemberIds, getUser, listMembers } from "./peopleQueries";
import { ftsAddNew, ftsIndex, ftsRemove, ftsSearch } from "./search";
import { filesIn, linksIn, mediaIn, sharedCounts } from "./sharedContent";
import { openRecorded } from "./testing/recordStatements";
import { addChat, addMember, addMessage, ME } from "./testing/rows";

/** Tables that grow with every message. Only their small indexes may be read whole. */
const READS_ALL =
  /^SCAN (messages|last|reactions|conversation_members|me|pins)\b(?! USING (COVERING )?INDEX messages_(call|meetup|time)_idx)|^SCAN messages_fts VIRTUAL TABLE INDEX \d+:$/;

/**
 * All cases share this one database in memory, so what a case writes is still there for those
 * after it.
 */
const { db, connection, record } = openRecorded(":memory:");
// The cases refer to these rows by id ("chat", "first", "answer"), so an id changed here must
// change there too.
addChat(db, "chat", { removedSeq: 1 });
addMember(db, "chat", ME);
addMessage(db, "first", 2);
addMessage(db, "answer", 3, { replyToId: "first" });

// Each row holds the name, the expected number of statements and the call. For example,
// `markCallsSeen` takes 3: it reads the newest call's time, reads the saved note, and writes it
// because no note exists yet. With an unchanged note it would take 2.
test.each<[string, number, (db: AppDatabase) => unknown]>([
  ["listConversations", 1, () => listConversations(db, ME)],
  ["totalUnread", 1, () => totalUnread(db, ME)],
  ["archiveSummary", 1, () => archiveSummary(db, ME)],
  ["getConversation", 1, () => getConversation(db, "chat")],
  ["chatSettings", 1, () => chatSettings(db, "chat")],
  ["chatRights", 2, () => chatRights(db, "chat", ME)],
  ["chatNotifications", 1, () => chatNotifications(db, "chat")],
  ["ringsIn", 1, () => ringsIn(db, "chat", false)],
  ["listMembers", 1, () => listMembers(db, "chat")],
  ["allMemberIds", 1, () => allMemberIds(db, "chat")],
  ["activeMemberIds", 1, () => activeMemberIds(db, "chat")],
  ["getUser", 1, () => getUser(db, ME)],
  ["listMessages", 3, () => listMessages(db, "chat", { limit: 50 })],
  ["getMessage", 1, () => getMessage(db, "first")],
  ["newestSeq", 1, () => newestSeq(db, "chat")],
  ["placeAfter", 1, () => placeAfter(db, "chat", { place: 2, clientTs: 0 }, 1)],
  ["messagePosition", 2, () => messagePosition(db, "chat", "first")],
  ["firstUnreadMessageId", 1, () => firstUnreadMessageId(db, "chat", 1, ME)],
  ["listPins", 1, () => listPins(db, "chat")],
  ["countPins", 1, () => countPins(db, "chat")],
  ["listStarred", 1, () => listStarred(db)],
  ["listStarred of a chat", 1, () => listStarred(db, "chat")],
  ["chatTitles", 1, () => chatTitles(db, ["chat"], new Map(), ME)],
  ["sharedCounts", 1, () => sharedCounts(db, "chat")],
  ["mediaIn", 1, () => mediaIn(db, "chat")],
  ["filesIn", 1, () => filesIn(db, "chat")],
  ["linksIn", 1, () => linksIn(db, "chat")],
  ["liveMeetups", 1, () => liveMeetups(db)],
  ["liveMeetups of a chat", 1, () => liveMeetups(db, 0, "chat")],
  ["answersFor", 1, () => answersFor(db, "first")],
  ["ftsSearch", 3, () => ftsSearch(db, "hello")],
  ["ftsAddNew", 1, () => ftsAddNew(db, new Map([["first", "hello"]]))],
  [
    "ftsIndex",
    2,
    () =>
      ftsIndex(
        db,
        new Map([
          ["first", "bye"],
          ["answer", null],
        ]),
      ),
  ],
  ["ftsRemove", 1, () => ftsRemove(db, "first")],
  ["listCallHistory", 1, () => listCallHistory(db)],
  ["recentCallsKey", 1, () => recentCallsKey(db, 0)],
  ["missedCallsSince", 1, () => missedCallsSince(db, ME, 0)],
  ["markCallsSeen", 3, () => markCallsSeen(db)],
])("%s takes %i statements, none of which reads through all messages", (_name, count, run) => {
  // Explaining a statement doesn't carry it out, so the writing cases change the rows only once,
  // inside `record`. Each statement becomes a list of the steps in its plan.
  const plans = record(run).map(({ sql, params }) =>
    connection.run(`explain query plan ${sql}`, params, "named").rows.map(({ detail }) => String(detail)),
  );
  // A step such as "SCAN messages" is caught, while "SCAN messages USING INDEX messages_time_idx"
  // passes, as does any step that begins with "SEARCH". Comparing with an empty list makes a
  // failure print the offending steps.
  expect(plans.flat().filter((step) => READS_ALL.test(step))).toEqual([]);
  // Without this, a call that ran no statement at all would pass, since it has no plan to object
  // to.
  expect(plans).toHaveLength(count);
});
