import { and, eq, sql } from "drizzle-orm";
import { moments } from "../../db/schema/places";
import { directChatsWith } from "../../db/sharedChats";
import type { ServerFrame } from "../../model/serverFrames";
import type { SyncContext } from "../dependencies";
import type { ServerClock } from "../serverClock";
import { applyLiveShare, applyLocation, hideLocation, removeLiveShare } from "./applyLocations";
import { applyReceipt } from "./applyMessages";
import { applyMoment } from "./applyMoments";
import { applyBlocks, applyUser } from "./applyUsers";
import type { CatchUp } from "./catchUp";

interface FrameRecipients {
  context: SyncContext;
  catchUp: CatchUp;
  serverClock: ServerClock;
  onSynced(): void;
}

/** Brings one frame where it belongs. Only a long page of events takes longer than the call. */
export function dispatch(frame: ServerFrame, recipients: FrameRecipients): void | Promise<void> {
  const { context, catchUp, serverClock } = recipients;
  const { db, meId, account } = context;
  switch (frame.type) {
    case "snapshot":
      serverClock.note(frame.serverTime);
      return catchUp.takeSnapshot(frame);
    case "events":
      return catchUp.takePage(frame);
    case "sync.done":
      return recipients.onSynced();
    case "event":
      return catchUp.takeEvent(frame.event);
    case "conversation.updated":
      return catchUp.takeConversation(frame.conversation);
    case "pong":
      return serverClock.note(frame.serverTime, frame.t);
    case "error":
      context.log("server error frame", frame);
      if (frame.code === "upgrade_required") {
        context.transport.close();
        context.onUpgradeRequired(frame.message);
      }
      return;

    case "receipt":
      return applyReceipt(db, frame, meId);
    case "user.updated":
      applyUser(db, frame.user, account.now());
      if (frame.user.id === meId) context.onMeUpdated(frame.user);
      return;
    case "blocks":
      applyBlocks(db, frame.userIds);
      for (const id of directChatsWith(db, frame.userIds)) context.onConversationGone(id);
      return;

    case "location":
      return applyLocation(db, frame, account.now() - serverClock.now());
    case "location.hidden":
      return hideLocation(db, frame.userId);
    case "live.share":
      return applyLiveShare(db, frame, account.now() - serverClock.now());
    case "live.unshare":
      return removeLiveShare(db, frame.userId, frame.conversationId);

    case "moment.posted":
      return applyMoment(db, frame.moment);
    case "moment.removed":
      db.delete(moments).where(eq(moments.id, frame.momentId)).run();
      return;
    case "moment.viewed":
      updateOwnMoment(context, frame.momentId, { viewCount: sql`coalesce(${moments.viewCount}, 0) + 1` });
      return;
    case "moment.reacted":
      updateOwnMoment(context, frame.momentId, { reactionCount: frame.reactionCount });
      if (frame.emoji) context.onMomentReacted(frame.userId, frame.emoji);
      return;

    case "presence":
      return context.onPresence(frame.presence, false);
    case "typing":
      return context.onTyping(frame.conversationId, frame.userId, frame.isTyping);
    case "keys":
      return context.onKeyShares(frame.shares);
    case "keys.requested":
      return context.onKeyRequests(frame.requests);
    case "call.state": {
      const { type: _, ...call } = frame;
      return context.onCallState(call);
    }

    case "ok": // of a request that was given up
    case "call.key": // these have listeners of their own
    case "location.sealed":
    case "live.key":
    case "live.keys.wanted":
    case "moment.key":
    case "moment.keys.wanted":
      return;
  }
}

function updateOwnMoment(
  { db, meId }: SyncContext,
  momentId: string,
  counts: Parameters<ReturnType<typeof db.update<typeof moments>>["set"]>[0],
) {
  db.update(moments)
    .set(counts)
    .where(and(eq(moments.id, momentId), eq(moments.userId, meId)))
    .run();
}
