/*
 * Adapts frames and history pages to what one receiving app version can handle. A caller picks a
 * capability set with understandsFor and passes it along; compatFrame then branches on the frame's
 * type and hands events, snapshots, conversations, moments and live shares to narrower functions.
 * Those end either in a text message, a placeholder event, a shortened list or a noop frame. The
 * sets are built on one another, so a change to an early one reaches the later ones that spread
 * it. No function here changes its argument.
 */
import { isAnswerReaction } from "./answerReactions";
import { previewText, SCHEDULED_CALL } from "./contentRules";
import { MessageKind } from "./enumerations";
import { ConversationEvent } from "./events";
import { isJsonObject } from "./json";
import { inEnglish } from "./translate";
import { compareVersions } from "./versions";

// Phones of different versions share conversations. What a version cannot handle is replaced by something
// that it can: a text that names the thing, or an event that changes nothing but keeps the count of events
// unbroken. Everything here works on frames before they are validated, and on copies.

/** What a version of the app can handle. */
export type Understands = {
  /**
   * A message whose kind is not in here is turned into a text by compatMessage.
   */
  kinds: ReadonlySet<string>;
  /**
   * An event whose type is not in here is replaced whole by placeholderFor.
   */
  events: ReadonlySet<string>;
  /** Poll votes and meetup answers. */
  answers: boolean;
  /** Moments without a picture. */
  textMoments: boolean;
  /** The role "admin". */
  admins: boolean;
  /**
   * When false, "call.key" frames become noops.
   */
  callKeys: boolean;
  sealedPushes: boolean;
  /**
   * When false, the sealed location and live key frames become noops, and live shares with a
   * sealed part are left out.
   */
  sealedLocations: boolean;
  sealedMoments: boolean;
  sealedReactions: boolean;
};

/**
 * The base of the chain: 1.1, 1.3 and 1.4 spread it, so a sealed flag stays false in them until
 * one of them sets it.
 */
export const UNDERSTANDS_1_0: Understands = {
  kinds: new Set(["text", "image", "video", "audio", "location", "call"]),
  events: new Set([
    "message.new",
    "message.edited",
    "message.deleted",
    "reaction.added",
    "reaction.removed",
    "member.added",
    "member.left",
    "conversation.renamed",
    "conversation.expiry",
  ]),
  answers: false,
  textMoments: false,
  admins: false,
  callKeys: false,
  sealedPushes: false,
  sealedLocations: false,
  sealedMoments: false,
  sealedReactions: false,
};

/**
 * A spread takes over the older set by reference, so each list that grows is rebuilt from the
 * older entries plus the new ones. Adding to the inherited set instead would change what 1.0 is
 * said to understand.
 */
export const UNDERSTANDS_1_1: Understands = {
  ...UNDERSTANDS_1_0,
  kinds: new Set([...UNDERSTANDS_1_0.kinds, "sticker", "poll", "meetup"]),
  events: new Set([...UNDERSTANDS_1_0.events, "message.pinned", "message.unpinned"]),
  answers: true,
};

/**
 * Serves 1.2 as well, see understandsFor.
 */
export const UNDERSTANDS_1_3: Understands = {
  ...UNDERSTANDS_1_1,
  kinds: new Set([...UNDERSTANDS_1_1.kinds, "file", "game", "countdown"]),
  events: new Set([
    ...UNDERSTANDS_1_1.events,
    "plan.saved",
    "plan.deleted",
    "expense.saved",
    "expense.deleted",
    "checklist.saved",
    "checklist.deleted",
  ]),
  textMoments: true,
};

export const UNDERSTANDS_1_4: Understands = {
  ...UNDERSTANDS_1_3,
  events: new Set([...UNDERSTANDS_1_3.events, "member.role", "conversation.permission"]),
  admins: true,
  callKeys: true,
};

/**
 * Taken from the schemas themselves, so a kind or event added there counts as understood here at
 * once. The older sets name theirs by hand and are not affected, except UNDERSTANDS_1_6.
 */
export const UNDERSTANDS_CURRENT: Understands = {
  kinds: new Set(MessageKind.options),
  events: new Set(ConversationEvent.options.map((event) => event.shape.type.value)),
  answers: true,
  textMoments: true,
  admins: true,
  callKeys: true,
  sealedPushes: true,
  sealedLocations: true,
  sealedMoments: true,
  sealedReactions: true,
};

/**
 * Defined by what it lacks. A kind newly added to MessageKind therefore lands in this set too,
 * unless the filter names it; the events are the very set of UNDERSTANDS_CURRENT.
 */
export const UNDERSTANDS_1_6: Understands = {
  ...UNDERSTANDS_CURRENT,
  kinds: new Set(MessageKind.options.filter((kind) => kind !== "callplan")),
};

/**
 * Fills the message and user of a placeholder event, so that it points at nothing real.
 */
export const NIL_UUID = "00000000-0000-0000-0000-000000000000";

export function understandsFor(version: string | undefined): Understands {
  // Only 1.0 to 1.6 followed by a patch digit match. A missing version, "1.7.0" and "1.10.2" leave
  // minor undefined and get the current set.
  const [, minor] = /^1\.([0-6])\.\d/.exec(version ?? "") ?? [];
  switch (minor) {
    case "0":
      return UNDERSTANDS_1_0;
    case "1":
      return UNDERSTANDS_1_1;
    case "2":
    case "3":
      return UNDERSTANDS_1_3;
    case "4":
      return UNDERSTANDS_1_4;
    case "5":
    case "6":
      // The patch number decides here: "1.5.9" and "1.6.3" lack call plans, "1.6.4" has them.
      return compareVersions(version, "1.6.4") < 0 ? UNDERSTANDS_1_6 : UNDERSTANDS_CURRENT;
    default:
      return UNDERSTANDS_CURRENT;
  }
}

/** The frame as this version may see it; `{ type: "noop" }`, which every reader drops, when it may not. */
export function compatFrame(frame: unknown, set: Understands): unknown {
  if (!isJsonObject(frame)) return frame;
  switch (frame.type) {
    case "event":
      return { ...frame, event: compatEvent(frame.event, set) };
    case "events":
      return { ...frame, events: listOf(frame.events).map((event) => compatEvent(event, set)) };
    case "snapshot":
      return compatSnapshot(frame, set);
    case "conversation.updated":
      return { ...frame, conversation: compatConversation(frame.conversation, set) };
    case "moment.posted":
      // Wrapped in a list so that a single moment obeys the same rule as those of a snapshot.
      return frameIf(compatMoments([frame.moment], set).length > 0, frame);
    case "moment.key":
    case "moment.keys.wanted":
      return frameIf(set.sealedMoments, frame);
    case "live.share":
      // The frame itself is the share: its own `sealed` field is what gets tested.
      return frameIf(compatLiveShares([frame], set).length > 0, frame);
    case "location.sealed":
    case "live.key":
    case "live.keys.wanted":
      return frameIf(set.sealedLocations, frame);
    case "call.key":
      return frameIf(set.callKeys, frame);
    default:
      return frame;
  }
}

type History = { messages: unknown[]; reactions: { emoji: string }[]; sealedReactions?: unknown[] };

/**
 * Answers are dropped from the reactions, and sealed reactions are emptied only if the page has
 * that list; a page without it does not gain one.
 */
export function compatHistory<Page extends History>(page: Page, set: Understands): Page {
  return {
    ...page,
    messages: page.messages.map((message) => compatMessage(message, set)),
    reactions: set.answers ? page.reactions : page.reactions.filter(({ emoji }) => !isAnswerReaction(emoji)),
    ...(page.sealedReactions && !set.sealedReactions && { sealedReactions: [] }),
  };
}

export function compatMessage(message: unknown, set: Understands): unknown {
  if (!isJsonObject(message)) return message;
  const kind = String(message.kind);
  if (set.kinds.has(kind)) return message;
  // A deleted message keeps empty content, so no hint brings back what it was. Otherwise a poll
  // asking "When?" reaches a 1.0 phone as a text starting with "📊 When?". Id and other fields
  // survive through the spread below.
  const content = message.deletedAt ? {} : { type: "text", text: updateHint(kind, message.content) };
  return { ...message, kind: "text", content };
}

export function compatEvent(event: unknown, set: Understands): unknown {
  if (!isJsonObject(event)) return event;
  const type = String(event.type);
  // Comes first, so the checks below deal only with types the version knows. A placeholder is
  // returned rather than nothing because the event's seq must still arrive.
  if (!set.events.has(type)) return placeholderFor(event);
  if (type === "message.new") return { ...event, message: compatMessage(event.message, set) };

  const isReaction = type === "reaction.added" || type === "reaction.removed";
  if (isReaction && !set.answers && isAnswerReaction(String(event.emoji))) return placeholderFor(event);
  if (isSealedReactionEvent(type) && !set.sealedReactions) return placeholderFor(event);
  return event;
}

/** What stands in for an event that somebody must not see, not even who caused it. */
export function hiddenEvent(event: Record<string, unknown>) {
  return { ...placeholderFor(event), actorId: null };
}

export function isSealedReactionEvent(type: string): boolean {
  return type === "reaction.sealed.added" || type === "reaction.sealed.removed";
}

export function compatMoments<Moment>(moments: Moment[], set: Understands): Moment[] {
  return moments.filter((moment) => {
    // A moment that is no object counts as one without a picture.
    const hasPicture = isJsonObject(moment) && typeof moment.blobId === "string";
    return (set.textMoments || hasPicture) && (set.sealedMoments || !isSealed(moment));
  });
}

export function compatLiveShares<Share>(shares: Share[], set: Understands): Share[] {
  return set.sealedLocations ? shares : shares.filter((share) => !isSealed(share));
}

function compatSnapshot(snapshot: Record<string, unknown>, set: Understands): unknown {
  const { conversations, moments, liveShares } = snapshot;
  // Conversations become a list even if missing, while moments and live shares are replaced only
  // where the snapshot has them as lists.
  return {
    ...snapshot,
    conversations: listOf(conversations).map((conversation) => compatConversation(conversation, set)),
    ...(Array.isArray(moments) && { moments: compatMoments(moments, set) }),
    ...(Array.isArray(liveShares) && { liveShares: compatLiveShares(liveShares, set) }),
  };
}

function compatConversation(conversation: unknown, set: Understands): unknown {
  if (!isJsonObject(conversation)) return conversation;
  const { members, lastMessage } = conversation;
  // Both spreads add nothing when their condition fails, so a lastMessage of null stays null and
  // members stay as they were.
  return {
    ...conversation,
    ...(!set.admins && Array.isArray(members) && { members: members.map(withoutAdminRole) }),
    ...(isJsonObject(lastMessage) && { lastMessage: compatMessage(lastMessage, set) }),
  };
}

function withoutAdminRole(member: unknown): unknown {
  // To a version without admins they look like plain members; other roles pass unchanged.
  return isJsonObject(member) && member.role === "admin" ? { ...member, role: "member" } : member;
}

/** Never translated: the service writes it too, and cannot know the reader's language. */
function updateHint(kind: string, content: unknown): string {
  // previewText tests for sealed content before it looks at this kind, and would answer "Waiting
  // for this message". An update is what helps here, so the call is named instead.
  const isSealedCallPlan = kind === "callplan" && isJsonObject(content) && content.e2ee === 1;
  const preview = isSealedCallPlan ? SCHEDULED_CALL : previewText(kind, content, inEnglish);
  return `${preview} · update Tolvex to ${kind === "viewonce" ? "open" : "see"} it`;
}

/** Takes a reaction back that never was: the reader moves past the event's place and changes nothing. */
function placeholderFor(event: Record<string, unknown>) {
  return {
    conversationId: event.conversationId,
    seq: event.seq,
    actorId: event.actorId ?? null,
    createdAt: event.createdAt,
    type: "reaction.removed",
    messageId: NIL_UUID,
    userId: NIL_UUID,
    emoji: "·",
  };
}

function frameIf(isUnderstood: boolean, frame: unknown): unknown {
  return isUnderstood ? frame : { type: "noop" };
}

function isSealed(value: unknown): boolean {
  return isJsonObject(value) && isJsonObject(value.sealed);
}

function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}
