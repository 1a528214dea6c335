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

/**
 * The id of one ringing. A call can ring the same person again; each time needs an id of its own, or the
 * phone takes the new ring for the one that was dismissed. Every device works out the same one.
 */
export function ringIdOf(callId: string, startedAt: string, rungAt: string | undefined): string {
  if (!rungAt || rungAt === startedAt) return callId;
  const rungAtMs = Date.parse(rungAt);
  const digits = callId.replaceAll("-", "").toLowerCase();
  if (!Number.isFinite(rungAtMs) || !/^[0-9a-f]{32}$/.test(digits)) return callId;

  // 48 bits, where the number operators would cut at 32.
  const tail = BigInt.asUintN(48, BigInt(`0x${digits.slice(20)}`) ^ BigInt(rungAtMs));
  const ringId = digits.slice(0, 20) + tail.toString(16).padStart(12, "0");
  return ringId.replace(/^(.{8})(.{4})(.{4})(.{4})(.{12})$/, "$1-$2-$3-$4-$5");
}
