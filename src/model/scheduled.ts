import { z } from "zod";
import { OpaqueContent } from "./content";
import { MessageKind } from "./enumerations";
import { LIMITS } from "./limits";
import { IsoDate, Uuid } from "./scalars";

export const ScheduledMessageView = z.object({
  id: Uuid,
  conversationId: Uuid,
  kind: MessageKind,
  content: OpaqueContent,
  replyToId: Uuid.nullable(),
  sendAt: IsoDate,
  createdAt: IsoDate,
  failedAt: IsoDate.nullable(),
  failure: z.string().nullable(),
});
export type ScheduledMessageView = z.infer<typeof ScheduledMessageView>;

/** Sent beside a sealed content, which the service cannot search for the people it names. */
const Mentions = z.array(Uuid).max(LIMITS.MAX_MENTIONS);

export const ScheduleMessageRequest = z.object({
  /** Chosen by the app: a sealed content is sealed for this id. */
  id: Uuid,
  kind: z.literal("text"),
  content: OpaqueContent,
  replyToId: Uuid.nullable().optional(),
  sendAt: IsoDate,
  mentions: Mentions.optional(),
});
export type ScheduleMessageRequest = z.infer<typeof ScheduleMessageRequest>;

export const RescheduleRequest = z
  .object({ sendAt: IsoDate, content: OpaqueContent, mentions: Mentions })
  .partial();
export type RescheduleRequest = z.infer<typeof RescheduleRequest>;

export const ScheduledResponse = z.object({
  scheduled: z.array(ScheduledMessageView).max(LIMITS.MAX_SCHEDULED_PER_USER),
});
export type ScheduledResponse = z.infer<typeof ScheduledResponse>;
