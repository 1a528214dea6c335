/*
 * Answers a device that connects, asks for further events or pings. A hello is checked for its
 * version, then gets the snapshot, the waiting key frames, the events it missed and a closing
 * sync.done, in that order. The snapshot also decides which chats have missed events, so both tell
 * of the same state. Later pages go through the same function as the first ones and obey the same
 * cap.
 */
import type { ClientFrame } from "../../src/model/clientFrames";
import { LIMITS } from "../../src/model/limits";
import type { ServerFrame } from "../../src/model/serverFrames";
import { compareVersions } from "../../src/model/versions";
import type { Snapshot } from "../../src/model/views";
import { everyUser, meOf } from "../accounts/users";
import type { Asker, Change } from "../Change";
import type { Connection } from "../Connections";
import { callKeyFrames } from "../calls/callKeys";
import { callsFor } from "../calls/calls";
import { conversationView } from "../chats/conversationView";
import { eventsPage } from "../chats/events";
import { on } from "../frameHandler";
import { pendingKeyFrames } from "../keys/keyShares";
import { positionsFor } from "../locations/positions";
import { liveSharesFor } from "../locations/sharing";
import { momentsFor } from "../moments/moments";
import { blockedBy } from "../people/blocking";
import { presenceFor } from "../people/presence";
import { needsResync } from "./resyncs";

type Hello = Extract<ClientFrame, { type: "hello" }>;

export const syncFrames = [
  // All of it goes out in one piece: a live event in between would look like a hole.
  on("hello", (change, connection, frame) => {
    const { minVersion } = change.settings;
    // Below zero means older; an equal version passes. The return comes before the device is
    // noted, so a refused one leaves its row as it was and gets neither snapshot nor sync.done.
    if (minVersion && compareVersions(frame.appVersion, minVersion.version) < 0) {
      change.reply(connection.id, { type: "error", code: "upgrade_required", message: minVersion.message });
      return;
    }
    noteDevice(change, connection, frame.appVersion);
    const snapshot = snapshotFor(change, connection);
    change.reply(connection.id, { type: "snapshot", ...snapshot });
    const { deviceId } = connection;
    for (const pending of [
      ...pendingKeyFrames(change.store, deviceId),
      ...callKeyFrames(change.calls, deviceId),
    ]) {
      change.reply(connection.id, pending);
    }
    sendMissedEvents(change, connection, snapshot, frame.cursors);
    change.reply(connection.id, { type: "sync.done" });
  }),

  on("events.fetch", (change, connection, { conversationId, afterSeq, limit }) => {
    change.reply(connection.id, nextEvents(change, connection, conversationId, afterSeq, limit));
  }),

  on("ping", (change, connection, frame) => {
    change.reply(connection.id, { type: "pong", t: frame.t, serverTime: change.time });
  }),
];

function noteDevice(change: Change, connection: Connection, appVersion: string) {
  connection.appVersion = appVersion;
  change.store.run(
    "update devices set app_version = ?, last_seen_at = ? where id = ?",
    appVersion,
    change.now,
    connection.deviceId,
  );
}

/** Every list is complete: it replaces what the phone has. */
function snapshotFor(change: Change, asker: Asker): Snapshot {
  const { userId } = asker;
  // Goes by the member row alone and doesn't look at left_at, so a chat that the user has left is
  // listed as long as its row exists.
  const chats = change.store.all<{ conversation_id: string }>(
    "select conversation_id from members where user_id = ? order by conversation_id",
    userId,
  );
  return {
    me: meOf(change.store, userId),
    users: everyUser(change.store),
    conversations: chats.map(({ conversation_id }) =>
      conversationView(change.store, conversation_id, userId),
    ),
    locations: positionsFor(change.store, userId),
    calls: callsFor(change, userId),
    blockedUserIds: blockedBy(change.store, userId),
    moments: momentsFor(change, asker),
    liveShares: liveSharesFor(change, asker),
    presence: presenceFor(change, userId),
    serverTime: change.time,
  };
}

/** The first page for each chat that went on meanwhile; the phone asks for the others itself. */
function sendMissedEvents(
  change: Change,
  connection: Connection,
  { conversations }: Snapshot,
  cursors: Hello["cursors"],
) {
  const cursorOf = new Map(cursors.map(({ conversationId, seq }) => [conversationId, seq]));
  for (const { id, lastSeq } of conversations) {
    const cursor = cursorOf.get(id);
    // Has to run before the check for a missing cursor: without one, it deletes the row that waits
    // for this device. Skipped, that row would stay and could make a later cursor look stale.
    const isStale = needsResync(change.store, connection, id, cursor);
    if (cursor === undefined) continue;
    // With after_seq 40, a cursor of 50 is stale. At lastSeq 60 the phone gets an empty page
    // marked resync; at lastSeq 45 it gets nothing yet, but the row remains, so a later hello with
    // cursor 50 is still recognised.
    if (isStale && cursor <= lastSeq) {
      const page = { conversationId: id, events: [], hasMore: false, resync: true };
      change.reply(connection.id, { type: "events", ...page });
    }
    // A cursor equal to lastSeq has missed nothing. At cursor 12 and lastSeq 15, the page starts
    // after 12.
    if (isStale || cursor >= lastSeq) continue;
    change.reply(connection.id, nextEvents(change, connection, id, cursor));
  }
}

function nextEvents(
  { store, settings }: Change,
  { userId }: Connection,
  conversationId: string,
  afterSeq: number,
  limit: number = LIMITS.SYNC_PAGE_SIZE,
): ServerFrame {
  // A hello passes no limit and gets the default; events.fetch passes the phone's. The smaller of
  // that and the setting counts: 100 asked with a pageSize of 20 gives 20.
  return eventsPage(store, conversationId, userId, afterSeq, Math.min(limit, settings.pageSize));
}
