/*
 * Turns the notices and calls in a chat's timeline into sentences for the person reading. For a
 * notice, systemText checks the content, builds a Scene that says which part the reader plays and
 * what the others are called, and hands both to the function for that event. Those functions
 * choose between whole sentences, so that each can be translated as one. An empty string means
 * that there is nothing to say. Calls take a shorter path through callText, which needs no names.
 */
import { t } from "../foundation/i18n";
import type { CallContent } from "../model/content";
import { formatCallDuration } from "../model/contentRules";
import type { MemberRole, WhoCan } from "../model/enumerations";
import { isJsonObject } from "../model/json";
import { formatMoney } from "../plans/amounts";
import { formatExpiry } from "./expiry";

/** What the app itself writes into a chat's timeline when something happens there. */
interface SystemContent {
  type: "system";
  event: string;
  /**
   * Who did it. When absent, the sentences that name an actor say "Someone".
   */
  actorId?: string;
  /** Whom it is about; for an expense, who paid. */
  userId?: string;
  via?: "link";
  history?: true;
  fromCommunity?: true;
  /**
   * Of the thing, not of a person: the group's new name, the plan's or the expense's.
   */
  name?: string;
  /**
   * Zero, null and absent all read as turned off.
   */
  expireSeconds?: number | null;
  /**
   * In the currency's smallest unit: 1250 with EUR reads €12.50.
   */
  amountMinor?: number;
  currency?: string | null;
  /** Only on a payment between members: who got the money. */
  transferTo?: string;
  role?: MemberRole;
  permission?: string;
  value?: WhoCan;
}

type People = ReadonlyMap<string, { displayName: string }>;

export function isSystemMessage({ kind }: { kind: string }): boolean {
  return kind === "system";
}

export function isCallMessage({ kind }: { kind: string }): boolean {
  return kind === "call";
}

/** Stands in the timeline without a bubble. */
export function isNoteMessage(message: { kind: string }): boolean {
  return isSystemMessage(message) || isCallMessage(message);
}

export function systemContentOf(content: unknown): SystemContent | null {
  return isSystemContent(content) ? content : null;
}

/** The sentence of a notice; empty for an event that this version does not know. */
export function systemText(content: unknown, people: People, myUserId: string): string {
  const notice = systemContentOf(content);
  if (!notice) return "";
  // Built once for all events, so the functions below need neither the people nor the reader's id.
  const scene = sceneOf(notice, people, myUserId);
  switch (notice.event) {
    case "member.added":
      return memberAdded(notice, scene);
    case "member.left":
      return memberLeft(notice, scene);
    case "member.role":
      return memberRole(notice, scene);
    case "conversation.renamed":
      return conversationRenamed(notice, scene);
    case "conversation.expiry":
      return expiryChanged(notice, scene);
    case "conversation.permission":
      return rightChanged(notice, scene, permissionText(notice.permission));
    case "conversation.posting":
      return rightChanged(notice, scene, t("send messages"));
    case "message.pinned":
      return scene.byMe ? t("You pinned a message") : t("{actor} pinned a message", scene.names);
    case "plan.created":
      return planCreated(notice, scene);
    case "expense.added":
      // One event covers two things: with a receiver it is a payment between members, without one
      // an expense.
      return notice.transferTo ? paymentRecorded(notice, scene) : expenseAdded(notice, scene);
    default:
      return "";
  }
}

export function callText(
  call: Pick<CallContent, "kind" | "missed" | "startedBy"> &
    Partial<Pick<CallContent, "busy" | "durationMs">>,
  myUserId: string,
): string {
  const isVideo = call.kind === "video";
  const kind = isVideo ? t("Video call") : t("Voice call");
  // An absent duration counts as zero.
  if (!call.missed) return `${kind} · ${formatCallDuration(call.durationMs ?? 0)}`;
  // Whoever did not start the call is told it was missed. Only the starter gets past this line to
  // learn whether it was busy or unanswered; an empty busy list counts as no answer.
  if (call.startedBy !== myUserId) return isVideo ? t("Missed video call") : t("Missed voice call");
  return `${kind} · ${call.busy?.length ? t("busy") : t("no answer")}`;
}

/**
 * Looks at type and event alone. The narrowing gives the optional fields their types without
 * checking them.
 */
function isSystemContent(content: unknown): content is SystemContent {
  return isJsonObject(content) && content.type === "system" && typeof content.event === "string";
}

/**
 * The reader's part in a notice. Here `name` is the person in userId, unlike the notice's own
 * `name`.
 */
interface Scene {
  byMe: boolean;
  aboutMe: boolean;
  toMe: boolean;
  names: { actor: string; name: string; payee: string };
}

function sceneOf({ actorId, userId, transferTo }: SystemContent, people: People, myUserId: string): Scene {
  // With || an empty display name falls back as well, which ?? would let through.
  const nameOf = (id = "") => people.get(id)?.displayName || t("Someone");
  return {
    byMe: actorId === myUserId,
    aboutMe: userId === myUserId,
    toMe: transferTo === myUserId,
    names: { actor: nameOf(actorId), name: nameOf(userId), payee: nameOf(transferTo) },
  };
}

function memberAdded(notice: SystemContent, { byMe, aboutMe, names }: Scene): string {
  if (notice.fromCommunity) {
    return aboutMe ? t("You joined from the community") : t("{name} joined from the community", names);
  }
  // Has to come before the check for a new group: someone joining by link can be both actor and
  // user, and would otherwise read as its creator.
  if (notice.via === "link") {
    return aboutMe ? t("You joined using the group link") : t("{name} joined using the group link", names);
  }
  // The first half keeps a notice with neither id from counting as a creation, as two undefined
  // values are equal.
  if (notice.actorId && notice.actorId === notice.userId) {
    return byMe ? t("You created the group") : t("{actor} created the group", names);
  }
  if (notice.history) {
    if (byMe) return t("You added {name} and shared recent messages", names);
    if (aboutMe) return t("{actor} added you and shared recent messages", names);
    return t("{actor} added {name} and shared recent messages", names);
  }
  // Actor and user differ by now, or the actor is missing, so the reader cannot be both.
  if (byMe) return t("You added {name}", names);
  return aboutMe ? t("{actor} added you", names) : t("{actor} added {name}", names);
}

function memberLeft(notice: SystemContent, { byMe, aboutMe, names }: Scene): string {
  // No actor, or an actor who is also the user, means the person left on their own.
  const wasRemoved = notice.actorId && notice.actorId !== notice.userId;
  if (!wasRemoved) return aboutMe ? t("You left") : t("{name} left", names);
  if (byMe) return t("You removed {name}", names);
  return aboutMe ? t("{actor} removed you", names) : t("{actor} removed {name}", names);
}

function memberRole(notice: SystemContent, { byMe, aboutMe, names }: Scene): string {
  // A new owner is announced without saying who made the change, so Ann reads "Bo is now the
  // owner" even when she did it.
  if (notice.role === "owner") {
    return aboutMe ? t("You are now the owner") : t("{name} is now the owner", names);
  }
  if (notice.role === "admin") {
    if (byMe) return t("You made {name} an admin", names);
    return aboutMe ? t("{actor} made you an admin", names) : t("{actor} made {name} an admin", names);
  }
  // Any other role, or none, reads as the loss of admin rights.
  if (byMe) return t("You removed {name} as admin", names);
  return aboutMe ? t("{actor} removed you as admin", names) : t("{actor} removed {name} as admin", names);
}

function conversationRenamed(notice: SystemContent, { byMe, names }: Scene): string {
  const value = notice.name ?? "";
  return byMe
    ? t("You named the group “{value}”", { value })
    : t("{actor} named the group “{value}”", { ...names, value });
}

function expiryChanged(notice: SystemContent, { byMe, names }: Scene): string {
  if (!notice.expireSeconds) {
    return byMe
      ? t("You turned off disappearing messages")
      : t("{actor} turned off disappearing messages", names);
  }
  const value = formatExpiry(notice.expireSeconds);
  return byMe
    ? t("You set disappearing messages to {value}", { value })
    : t("{actor} set disappearing messages to {value}", { ...names, value });
}

function rightChanged(notice: SystemContent, { byMe, names }: Scene, what: string): string {
  // An unknown permission arrives here as an empty string and silences the notice, rather than
  // leaving a sentence without its end.
  if (!what) return "";
  if (notice.value === "admins") {
    return byMe
      ? t("You let only admins {what}", { what })
      : t("{actor} let only admins {what}", { ...names, what });
  }
  // Anything but "admins" reads as everyone, an absent value included.
  return byMe ? t("You let everyone {what}", { what }) : t("{actor} let everyone {what}", { ...names, what });
}

/**
 * Gives the phrase that fills {what}, so a new one must read on from "let only admins" and "let
 * everyone".
 */
function permissionText(permission: string | undefined): string {
  switch (permission) {
    case "addMembers":
      return t("add members");
    case "editInfo":
      return t("edit the group info");
    case "pinMessages":
      return t("pin messages");
    default:
      return "";
  }
}

function planCreated(notice: SystemContent, { byMe, names }: Scene): string {
  const value = notice.name ?? "";
  return byMe
    ? t("You started a plan: {value}", { value })
    : t("{actor} started a plan: {value}", { ...names, value });
}

function expenseAdded(notice: SystemContent, { byMe, names }: Scene): string {
  // Only the actor is taken from names: the `name` used below is the expense's title, and without
  // one the wording changes.
  const { actor } = names;
  const { name } = notice;
  const money = moneyOf(notice);
  if (!name) {
    return byMe
      ? t("You added an expense · {money}", { money })
      : t("{actor} added an expense · {money}", { actor, money });
  }
  return byMe
    ? t("You added “{name}” · {money}", { name, money })
    : t("{actor} added “{name}” · {money}", { actor, name, money });
}

/** Worded from payer and payee alone, whoever recorded it. */
function paymentRecorded(notice: SystemContent, { aboutMe, toMe, names }: Scene): string {
  // For a payment userId is the payer. If Cy records that Ann paid Bo, Ann reads "You paid Bo", Bo
  // "Ann paid you" and Cy "Ann paid Bo".
  const { name: payer, payee } = names;
  const money = moneyOf(notice);
  if (aboutMe) return t("You paid {payee} {money}", { payee, money });
  return toMe
    ? t("{payer} paid you {money}", { payer, money })
    : t("{payer} paid {payee} {money}", { payer, payee, money });
}

/**
 * Empty without an amount or a currency. An amount of zero is still formatted, as only undefined
 * is ruled out.
 */
function moneyOf({ amountMinor, currency }: SystemContent): string {
  return amountMinor !== undefined && currency ? formatMoney(amountMinor, currency) : "";
}
