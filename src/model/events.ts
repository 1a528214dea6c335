import { z } from "zod";
import { OpaqueContent } from "./content";
import { ExpireSeconds, GroupPermission } from "./conversations";
import { MemberRole, WhoCan } from "./enumerations";
import { ChecklistItemView, ExpenseView, PlanView } from "./plans";
import { IsoDate, Uuid } from "./scalars";
import { MessageView, SealedReactionBody, Seq } from "./views";

const flag = z.literal(true).optional();

/**
 * Everything that happens in a conversation, in the order of `seq`: 1, 2, 3… without gaps. A reader that
 * holds n waits for n + 1; anything higher means that events are missing and must be fetched.
 */
export const ConversationEvent = z.discriminatedUnion("type", [
  event("message.new", { message: MessageView }),
  event("message.edited", { messageId: Uuid, content: OpaqueContent, editedAt: IsoDate }),
  event("message.deleted", { messageId: Uuid, deletedAt: IsoDate }),
  // Any text: what devices may send is bounded, what once was accepted must still be read.
  event("reaction.added", { messageId: Uuid, userId: Uuid, emoji: z.string() }),
  event("reaction.removed", { messageId: Uuid, userId: Uuid, emoji: z.string() }),
  event("reaction.sealed.added", {
    messageId: Uuid,
    userId: Uuid,
    reactionId: Uuid,
    sealed: SealedReactionBody,
    /** A poll vote or a meetup answer, which only members can read. */
    answer: z.boolean(),
  }),
  event("reaction.sealed.removed", { messageId: Uuid, userId: Uuid, reactionId: Uuid }),
  event("member.added", {
    userId: Uuid,
    via: z.literal("link").optional(),
    /** Recent messages were handed over. */
    history: flag,
    fromCommunity: flag,
  }),
  event("member.left", { userId: Uuid }),
  event("conversation.renamed", { name: z.string() }),
  event("conversation.expiry", { expireSeconds: ExpireSeconds.nullable() }),
  event("message.pinned", { messageId: Uuid }),
  event("message.unpinned", { messageId: Uuid }),
  event("plan.saved", { plan: PlanView, created: z.boolean() }),
  event("plan.deleted", { planId: Uuid }),
  event("expense.saved", { expense: ExpenseView, created: z.boolean() }),
  event("expense.deleted", { expenseId: Uuid, planId: Uuid }),
  event("checklist.saved", { item: ChecklistItemView }),
  event("checklist.deleted", { itemId: Uuid, planId: Uuid }),
  event("member.role", { userId: Uuid, role: MemberRole }),
  event("conversation.permission", { permission: GroupPermission, value: WhoCan }),
  event("conversation.posting", { who: WhoCan }),
  /** Somebody looked at a view-once message. */
  event("message.opened", { messageId: Uuid, userId: Uuid }),
]);
export type ConversationEvent = z.infer<typeof ConversationEvent>;

function event<Type extends string, Fields extends z.core.$ZodLooseShape>(type: Type, fields: Fields) {
  return z.object({
    conversationId: Uuid,
    seq: Seq,
    /** Null when no user caused it. */
    actorId: Uuid.nullable(),
    createdAt: IsoDate,
    type: z.literal(type),
    ...fields,
  });
}
