import { and, eq, sql } from "drizzle-orm";
import type { AppDatabase } from "../../db/handle";
import { conversations, messages } from "../../db/schema/chats";
import { t } from "../../foundation/i18n";
import type { OpaqueContent } from "../../model/content";
import type { KeptReminder } from "./keptReminders";

export const CALL_PLAN = "callplan-";

interface CallPlan {
  messageId: string;
  conversationId: string;
  title: string;
  /** In ms. */
  at: number;
}

/** Of everybody, in the chats that the person is in. */
export function callPlans(db: AppDatabase): CallPlan[] {
  const { id, conversationId, content, kind, deletedAt, hiddenLocally, undecryptable } = messages;
  return (
    db
      .select({ messageId: id, conversationId, content, deletedAt, hiddenLocally, undecryptable })
      .from(messages)
      .innerJoin(conversations, eq(conversations.id, conversationId))
      // As the index on plans has it. With more conditions SQLite takes another one, which holds all messages.
      .where(and(sql`${kind} = 'callplan'`, eq(conversations.left, false)))
      .all()
      .filter((plan) => plan.deletedAt === null && !plan.hiddenLocally && !plan.undecryptable)
      .flatMap((message) => callPlanOf(message) ?? [])
  );
}

interface PlanMessage {
  messageId: string;
  conversationId: string;
  content: OpaqueContent;
}

export function callPlanOf({ messageId, conversationId, content }: PlanMessage): CallPlan | null {
  const { title, at } = content;
  const time = typeof at === "string" ? Date.parse(at) : Number.NaN;
  const isWhole = typeof title === "string" && title !== "" && !Number.isNaN(time);
  return isWhole ? { messageId, conversationId, title, at: time } : null;
}

/** `previews`: whether the plan may be named on a locked phone. */
export function callPlanReminder(plan: CallPlan, previews: boolean): KeptReminder {
  const { messageId, conversationId, title, at } = plan;
  return {
    id: CALL_PLAN + messageId,
    when: { at },
    content: {
      title: previews ? t("📅 {title} is starting", { title }) : t("📅 A call is starting"),
      body: t("Tap to join."),
      data: { path: `/chat/${conversationId}?messageId=${messageId}`, conversationId, messageId },
    },
  };
}
