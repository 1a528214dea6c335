import type { MessageRow } from "../../bubbles/messageRow";
import type { ChatRights } from "../../db/chatRights";
import { canStillEdit } from "../../sync/editHistory";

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
    isReadOnly: boolean;
    rights: Pick<ChatRights, "admin" | "pinMessages">;
  };
  now: number;
}

/** In the order of the sheet, each with when it is offered. */
const OFFERS = {
  reply: ({ readable, chat }) => readable && !chat.isReadOnly,
  copy: ({ readable, message }) => readable && message.kind === "text",
  select: () => true,
  edit: ({ mine, sent, readable, message, chat, now }) =>
    mine && sent && readable && !chat.isReadOnly && isOwnText(message) && canStillEdit(message, now),
  info: ({ mine, sent, chat }) => mine && sent && chat.isGroup,
  pin: (offer) => mayPin(offer) && !offer.pinned,
  unpin: (offer) => mayPin(offer) && offer.pinned,
  star: ({ message }) => message.kind !== "viewonce" && message.starredAt === null,
  unstar: ({ message }) => message.kind !== "viewonce" && message.starredAt !== null,
  forward: ({ sent, readable, message }) => sent && readable && message.kind !== "viewonce",
  delete: ({ mine, chat }) => !chat.isReadOnly && (mine || chat.rights.admin),
  hide: () => true,
  report: ({ mine, message }) => !mine && message.kind !== "call",
} satisfies Record<string, (offer: Offer) => boolean>;

export type MessageAction = keyof typeof OFFERS;

const ACTIONS = Object.keys(OFFERS) as MessageAction[];

/** What can be done with a message now. */
export function offeredActions(
  { message, pinned }: Pick<MessageRow, "message" | "pinned">,
  chat: Offer["chat"],
  meId: string,
  now = Date.now(),
): MessageAction[] {
  if (message.deletedAt !== null) return ["hide"];
  const mine = message.senderId === meId;
  const offer = { mine, sent: message.status === "sent", readable: !message.undecryptable };
  return ACTIONS.filter((action) => OFFERS[action]({ ...offer, message, pinned, chat, now }));
}

function mayPin({ sent, message, chat }: Offer): boolean {
  return sent && message.seq !== null && !chat.isReadOnly && chat.rights.pinMessages;
}

/** A shared contact travels as a text, but nobody wrote it. */
function isOwnText({ kind, content }: MessageRow["message"]): boolean {
  return kind === "text" && content.contact === undefined;
}
