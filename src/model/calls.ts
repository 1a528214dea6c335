import { z } from "zod";
import { DisplayName } from "./account";
import { LIMITS } from "./limits";
import { IsoDate, text, Uuid } from "./scalars";

/** The way into the media room of a chat's call. */
export const CallTokenResponse = z.object({
  url: z.string().min(1),
  token: z.string().min(1),
  callId: Uuid,
});
export type CallTokenResponse = z.infer<typeof CallTokenResponse>;

// Call links

/** Worked out from the link's secret, which the service never sees. */
export const CallLinkId = z.string().regex(/^[0-9a-f]{32}$/);
export type CallLinkId = z.infer<typeof CallLinkId>;

/** Sealed with the link's secret: only who has the link can read its name. */
export const SealedCallLinkName = text(1, LIMITS.MAX_CALL_LINK_SEALED_NAME_CHARS);
export type SealedCallLinkName = z.infer<typeof SealedCallLinkName>;

export const CallLinkView = z.object({
  id: CallLinkId,
  name: SealedCallLinkName.nullable(),
  /** The asking user made the link. */
  mine: z.boolean(),
  createdAt: IsoDate,
  expiresAt: IsoDate,
  /** People in the link's call now. */
  inCall: z.int().nonnegative(),
  /** The maker lets people in one by one. */
  approval: z.boolean().default(false),
});
export type CallLinkView = z.infer<typeof CallLinkView>;

export const CallLinksResponse = z.object({ links: z.array(CallLinkView) });
export type CallLinksResponse = z.infer<typeof CallLinksResponse>;

export const CreateCallLinkRequest = z.object({ id: CallLinkId, name: SealedCallLinkName.nullable() });
export type CreateCallLinkRequest = z.infer<typeof CreateCallLinkRequest>;

export const UpdateCallLinkRequest = z
  .object({ name: SealedCallLinkName.nullable(), approval: z.boolean() })
  .partial();
export type UpdateCallLinkRequest = z.infer<typeof UpdateCallLinkRequest>;

export const CallLinkTokenResponse = z.object({ url: z.string().min(1), token: z.string().min(1) });
export type CallLinkTokenResponse = z.infer<typeof CallLinkTokenResponse>;

/** Comes in place of a token while the maker has not let the user in. */
export const CallLinkWaitingResponse = z.object({ waiting: z.literal(true) });
export type CallLinkWaitingResponse = z.infer<typeof CallLinkWaitingResponse>;

export const CallLinkWaiter = z.object({
  userId: Uuid,
  name: z.string(),
  since: IsoDate,
  /** Somebody without an account. */
  guest: z.literal(true).optional(),
});
export type CallLinkWaiter = z.infer<typeof CallLinkWaiter>;

export const CallLinkWaitingListResponse = z.object({ people: z.array(CallLinkWaiter) });
export type CallLinkWaitingListResponse = z.infer<typeof CallLinkWaitingListResponse>;

export const AdmitToCallLinkRequest = z.object({
  userId: Uuid,
  admit: z.boolean(),
  guest: z.literal(true).optional(),
});
export type AdmitToCallLinkRequest = z.infer<typeof AdmitToCallLinkRequest>;

export const GuestCallLinkView = z.object({
  name: SealedCallLinkName.nullable(),
  inCall: z.int().nonnegative(),
});
export type GuestCallLinkView = z.infer<typeof GuestCallLinkView>;

export const GuestCallLinkRequest = z.object({ guestId: Uuid, name: DisplayName });
export type GuestCallLinkRequest = z.infer<typeof GuestCallLinkRequest>;
