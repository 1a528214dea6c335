import { z } from "zod";
import { CallKind, CallStatus } from "./enumerations";
import { LIMITS } from "./limits";
import { IsoDate, Uuid } from "./scalars";

export const CallEncryption = z.object({
  on: z.boolean(),
  /** Members whose devices cannot take part in an encrypted call yet. */
  waitingFor: z.array(Uuid).max(LIMITS.MAX_GROUP_MEMBERS),
});
export type CallEncryption = z.infer<typeof CallEncryption>;

export const CallState = z.object({
  conversationId: Uuid,
  callId: Uuid,
  kind: CallKind,
  state: CallStatus,
  startedBy: Uuid,
  startedAt: IsoDate,
  answeredAt: IsoDate.nullable(),
  participants: z.array(Uuid),
  ringing: z.array(Uuid),
  /** Those whose device confirmed the ring. An older service leaves it out: then every ring counts. */
  reached: z.array(Uuid).optional(),
  busy: z.array(Uuid).optional(),
  e2ee: CallEncryption.optional(),
  declined: z.array(Uuid).optional(),
  /** When each user was last rung. */
  rungAt: z.record(Uuid, IsoDate).optional(),
});
export type CallState = z.infer<typeof CallState>;
