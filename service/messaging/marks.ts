/*
 * Keeps how far each member has received and read a chat, and tells the others. Requests and
 * frames alike end in raise, which limits the mark, stores it if it rose and passes the changed
 * member to tellReceipt. That decides who learns of it, and whether they see the read mark.
 */
import { ReadRequest } from "../../src/model/clientFrames";
import type { Asker, Change } from "../Change";
import { currentMemberIds, type MemberRow, onceMemberIn } from "../chats/membership";
import { Sight } from "../chats/sight";
import { signedIn } from "../endpoint";
import { on } from "../frameHandler";
import { sharingReceipts } from "../people/receipts";

/**
 * These are the names of columns in members, and raise puts them straight into its SQL.
 */
type Mark = "delivered_seq" | "read_seq";

export const markEndpoints = [
  signedIn("POST /conversations/{id}/read", ReadRequest, (change, asker, { path, body }) =>
    raise(change, asker, path.id, "read_seq", body.seq),
  ),
  signedIn("POST /conversations/{id}/delivered", ReadRequest, (change, asker, { path, body }) =>
    raise(change, asker, path.id, "delivered_seq", body.seq),
  ),
];

export const markFrames = [
  on("read", (change, connection, frame) =>
    raise(change, connection, frame.conversationId, "read_seq", frame.seq),
  ),
  on("ack", (change, connection, frame) =>
    raise(change, connection, frame.conversationId, "delivered_seq", frame.seq),
  ),
];

/** Marks only rise, and never above what there is: new messages would count as read. */
function raise(change: Change, { userId }: Asker, chatId: string, mark: Mark, seq: number) {
  const { chat, member } = onceMemberIn(change.store, chatId, userId);
  // For somebody who left, the limit is where their sight ended and not the chat's newest number.
  const end = new Sight(change.store, chatId, userId).end ?? chat.last_seq;
  // A mark of 999 in a chat with one message becomes 1. Sent again, it is no rise, so nothing is
  // written or told.
  const reached = Math.min(seq, end);
  if (reached <= member[mark]) return;
  change.store.run(
    `update members set ${mark} = ? where conversation_id = ? and user_id = ?`,
    reached,
    chatId,
    userId,
  );
  // The member was read before the update, so the new mark is laid over it. Otherwise the receipt
  // would carry the old one.
  tellReceipt(change, { ...member, [mark]: reached }, mark);
}

/** Whoever keeps reading to themselves is not told about others' either. */
function tellReceipt(change: Change, member: MemberRow, risen: Mark) {
  const receipt = {
    type: "receipt" as const,
    conversationId: member.conversation_id,
    userId: member.user_id,
    deliveredSeq: member.delivered_seq,
  };
  // The person's own devices get the read mark whatever they share, so that they agree with each
  // other.
  change.toUsers([member.user_id], { ...receipt, readSeq: member.read_seq });
  // Somebody who left may still raise their own marks, but the chat no longer hears of it.
  if (member.left_at !== null) return;

  const others = currentMemberIds(change.store, member.conversation_id).filter((id) => id !== member.user_id);
  const readers = sharingReceipts(change.store, member.user_id, others);
  change.toUsers([...readers], { ...receipt, readSeq: member.read_seq });
  if (risen === "read_seq") return; // a receipt that says nothing new would still tell when somebody read
  // The rest learn only that messages arrived, and null takes the place of the read mark.
  const rest = others.filter((id) => !readers.has(id));
  change.toUsers(rest, { ...receipt, readSeq: null });
}
