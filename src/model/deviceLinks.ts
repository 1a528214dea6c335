import { z } from "zod";
import { AuthResponse, DeviceInfo } from "./account";
import { Platform } from "./enumerations";
import { HandoffBox, KeyText } from "./keys";
import { IsoDate, text, Uuid } from "./scalars";

/** Sent by the new device, with a public key made for this link alone. */
export const LinkStartRequest = z.object({ publicKey: KeyText, device: DeviceInfo });
export type LinkStartRequest = z.infer<typeof LinkStartRequest>;

export const LinkStartResponse = z.object({
  linkId: Uuid,
  /** The new device's secret for collecting the result. */
  claim: z.string(),
  expiresAt: IsoDate,
});
export type LinkStartResponse = z.infer<typeof LinkStartResponse>;

/** What the approving phone sees of a link. */
export const LinkView = z.object({
  linkId: Uuid,
  publicKey: KeyText,
  device: z.object({ platform: Platform, name: z.string() }),
  expiresAt: IsoDate,
});
export type LinkView = z.infer<typeof LinkView>;

export const LinkApproveRequest = z.object({ sealed: HandoffBox });
export type LinkApproveRequest = z.infer<typeof LinkApproveRequest>;

export const LinkClaimRequest = z.object({ claim: text(16, 128) });
export type LinkClaimRequest = z.infer<typeof LinkClaimRequest>;

export const LinkClaimResponse = z.discriminatedUnion("status", [
  z.object({ status: z.literal("waiting") }),
  z.object({ status: z.literal("linked"), auth: AuthResponse, sealed: HandoffBox }),
]);
export type LinkClaimResponse = z.infer<typeof LinkClaimResponse>;
