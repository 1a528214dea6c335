/*
 * Works out which actions a message offers and in what order. `offeredActions` reduces the message
 * to a few facts (mine, sent, readable), adds chat and time, and puts that before each rule in
 * `OFFERS`; the names of the rules that hold are the answer. Some rules also read state outside
 * the offer, such as favourite stickers and stored translations, so the same message can give a
 * different answer later.
 */
import type { MessageRow } from "../../bubbles/messageRow";
import { contactOf } from "../../bubbles/sharedContact";
import type { ChatRights } from "../../db/chatRights";
import { usePrefsStore } from "../../foundation/prefs";
import { stickerIdOf } from "../../foundation/rules/stickerValues";
import { PollContent } from "../../model/content";
import { pollClosesAt } from "../../model/pollRules";
import { notifications } from "../../platform/notifications";
import { photoStickerOf } from "../../stickers/chatStickers";
import { canStillEdit } from "../../sync/incoming/editHistory";
import { canStillReword } from "../../sync/polls";
import { translationIn, useMessageExtras } from "../../voice/messageExtras";
import { canTranscribe } from "../../voice/transcribeNote";
import { canTranslate } from "../../voice/translateMessage";

/**
 * What the rules judge by. It is put together once per call, so they all see the same `now`.
 */
interface Offer {
  mine: boolean;
  /** The service has it. */
  sent: boolean;
  /** Its key has come. */
  readable: boolean;
  message: MessageRow["message"];
  pinned: boolean;
  chat: {
    isGroup: boolean;
    /**
     * Rules out what would change the chat for others, such as reply, edit, pin and delete.
     * Copying, starring or hiding stays possible.
     */
    isReadOnly: boolean;
    rights: Pick<ChatRights, "admin" | "pinMessages">;
  };
  now: number;
}

/** In the order of the sheet, each with when it is offered. */
const OFFERS = {
  reply: ({ readable, chat }) => readable && !chat.isReadOnly,
  copy: ({ readable, message }) => readable && message.kind === "text",
  // This and the next rule split one condition, so at most one of the two is offered.
  translate: (offer) => canBeTranslated(offer) && !hasTranslation(offer),
  untranslate: (offer) => canBeTranslated(offer) && hasTranslation(offer),
  copyTranscript: ({ readable, message }) => readable && message.kind === "audio" && !!message.transcript,
  transcribe: ({ readable, message }) =>
    readable && message.kind === "audio" && !message.transcript && canTranscribe(),
  // Compared with `false` on purpose: null means it is no sticker of the app, and a plain negation
  // would offer this for every other message.
  favoriteSticker: ({ message }) => isFavorite(message) === false,
  unfavoriteSticker: ({ message }) => isFavorite(message) === true,
  saveSticker: ({ readable, message }) => readable && photoStickerOf(message) !== null,
  select: () => true,
  edit: ({ mine, sent, readable, message, chat, now }) =>
    mine && sent && readable && !chat.isReadOnly && isOwnText(message) && canStillEdit(message, now),
  editPoll: (offer) => isOwnOpenPoll(offer) && canStillReword(offer.message, offer.now),
  // Needs no edit window, unlike `editPoll`: it holds until the poll closes.
  endPoll: (offer) => isOwnOpenPoll(offer),
  info: ({ mine, sent, chat }) => mine && sent && chat.isGroup,
  // Pinning needs no readable text, so a message whose key is missing can still be pinned.
  pin: (offer) => mayPin(offer) && !offer.pinned,
  unpin: (offer) => mayPin(offer) && offer.pinned,
  star: ({ message }) => message.kind !== "viewonce" && message.starredAt === null,
  unstar: ({ message }) => message.kind !== "viewonce" && message.starredAt !== null,
  remind: ({ sent, readable, message }) =>
    notifications.canSchedule && sent && readable && message.kind !== "viewonce" && !message.expiresAt,
  forward: ({ sent, readable, message }) => sent && readable && message.kind !== "viewonce",
  // No `sent` here: one's own message can be deleted while still on its way. An admin may delete
  // those of others too.
  delete: ({ mine, chat }) => !chat.isReadOnly && (mine || chat.rights.admin),
  hide: () => true,
  report: ({ mine, message }) => !mine && message.kind !== "call",
} satisfies Record<string, (offer: Offer) => boolean>;

export type MessageAction = keyof typeof OFFERS;

/**
 * String keys keep the order in which they were written, so moving an entry in `OFFERS` moves it
 * in the sheet.
 */
const ACTIONS = Object.keys(OFFERS) as MessageAction[];

/** What can be done with a message now. */
export function offeredActions(
  { message, pinned }: Pick<MessageRow, "message" | "pinned">,
  chat: Offer["chat"],
  meId: string,
  now = Date.now(),
): MessageAction[] {
  // Has to come before the rules, several of which, like `select` and `star`, don't look at
  // `deletedAt` and would still hold.
  if (message.deletedAt !== null) return ["hide"];
  const mine = message.senderId === meId;
  const offer = { mine, sent: message.status === "sent", readable: !message.undecryptable };
  return ACTIONS.filter((action) => OFFERS[action]({ ...offer, message, pinned, chat, now }));
}

function mayPin({ sent, message, chat }: Offer): boolean {
  // `seq` is checked besides `sent`, so a message without a number in the chat can't be pinned
  // even when its status says sent.
  return sent && message.seq !== null && !chat.isReadOnly && chat.rights.pinMessages;
}

/** Null for what is none of the app's own stickers. */
function isFavorite(message: MessageRow["message"]): boolean | null {
  // A null id is passed on as it is, which gives three answers: null, false and true.
  const sticker = stickerIdOf(message);
  return sticker && usePrefsStore.getState().favoriteStickers.includes(sticker);
}

function isOwnOpenPoll({ mine, sent, readable, message, chat, now }: Offer): boolean {
  if (!mine || !sent || !readable || chat.isReadOnly || message.kind !== "poll") return false;
  // Content that can't be parsed as a poll counts as not open instead of throwing.
  const poll = PollContent.safeParse(message.content).data;
  // A poll without a closing time counts as closing at infinity and stays open. With one, the
  // closing moment itself is already too late: closing at 1000, it is open at 999 and not at 1000.
  return poll !== undefined && now < (pollClosesAt(poll) ?? Number.POSITIVE_INFINITY);
}

function canBeTranslated({ readable, message }: Offer): boolean {
  // `hasTranslation` isn't asked here, since both translate and untranslate build on this.
  return readable && isOwnText(message) && canTranslate();
}

function hasTranslation({ message }: Offer): boolean {
  return translationIn(useMessageExtras.getState().translations, message) !== undefined;
}

/** A shared contact travels as a text, but nobody wrote it. */
function isOwnText({ kind, content }: MessageRow["message"]): boolean {
  // Keeps shared contacts from being edited or translated. `copy` checks only the kind, so it is
  // still offered for them.
  return kind === "text" && contactOf(content) === null;
}
