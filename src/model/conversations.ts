/*
 * Checks what is asked about conversations, from creating and changing them to mutes, rights,
 * group links and paging. Each exported schema shares its name with the type inferred from it, so
 * the runtime check and the static type change together. Partial requests pass through
 * hasAnyMember, which refuses those that would change nothing. The role rules are plain functions
 * of roles and look up no stored state.
 */
import { z } from "zod";
import { type MemberRole, NotifyLevel, WhoCan } from "./enumerations";
import { EXPIRE_SECONDS, LIMITS } from "./limits";
import { base64UrlText, IsoDate, trimmedText, Uuid } from "./scalars";

export const CreateDirectRequest = z.object({ userId: Uuid });
export type CreateDirectRequest = z.infer<typeof CreateDirectRequest>;

/**
 * Creating and renaming share this, so both hold a name to the same length.
 */
const GroupName = trimmedText(1, LIMITS.MAX_GROUP_NAME_CHARS);

export const CreateGroupRequest = z.object({
  name: GroupName,
  memberIds: z.array(Uuid).max(LIMITS.MAX_GROUP_MEMBERS),
  variant: z.enum(["channel", "community"]).optional(),
});
export type CreateGroupRequest = z.infer<typeof CreateGroupRequest>;

/** How long disappearing messages last, one of a few lifetimes. */
export const ExpireSeconds = z.literal(EXPIRE_SECONDS);
export type ExpireSeconds = z.infer<typeof ExpireSeconds>;

/**
 * Null is accepted for what can be taken away; a name can only be replaced. The refinement has to
 * follow partial(), since a check added earlier would not carry over to the partial schema.
 */
export const UpdateConversationRequest = z
  .object({
    name: GroupName,
    avatarBlobId: Uuid.nullable(),
    expireSeconds: ExpireSeconds.nullable(),
    welcome: trimmedText(0, LIMITS.MAX_WELCOME_CHARS).nullable(),
  })
  .partial()
  .refine(hasAnyMember, "Nothing to update");
export type UpdateConversationRequest = z.infer<typeof UpdateConversationRequest>;

export const AddMembersRequest = z.object({
  userIds: z.array(Uuid).min(1).max(LIMITS.MAX_GROUP_MEMBERS),
  shareHistory: z.boolean().optional(),
});
export type AddMembersRequest = z.infer<typeof AddMembersRequest>;

/**
 * "owner" is refused, so ownership cannot be handed out through this request.
 */
export const SetRoleRequest = z.object({ role: z.enum(["admin", "member"]) });
export type SetRoleRequest = z.infer<typeof SetRoleRequest>;

/**
 * The default for level exists only inside the check: { until: null } passes as "all", but the
 * parsed request still has no level. With "mentions" or "none" an end is required.
 */
export const MuteRequest = z
  .object({ until: IsoDate.nullable(), level: NotifyLevel.optional() })
  .refine(
    ({ until, level = "all" }) => until !== null || level === "all",
    "A mute needs an end (far ahead for “until I turn it back on”)",
  );
export type MuteRequest = z.infer<typeof MuteRequest>;

export const ClearChatRequest = z.object({
  upToSeq: z.int().nonnegative(),
  /** Also takes the chat off every device of the user. */
  remove: z.boolean().optional(),
});
export type ClearChatRequest = z.infer<typeof ClearChatRequest>;

/**
 * The second check sees a single request, not the stored chat: { archived: true } passes whether
 * or not the chat is already pinned.
 */
export const OrganizeRequest = z
  .object({ pinned: z.boolean(), archived: z.boolean(), unread: z.boolean(), favorite: z.boolean() })
  .partial()
  .refine(hasAnyMember, "Nothing to change")
  .refine(({ pinned, archived }) => !(pinned && archived), "A chat cannot be pinned and archived");
export type OrganizeRequest = z.infer<typeof OrganizeRequest>;

// Roles and rights

export const GroupPermissions = z.object({
  addMembers: WhoCan.default("everyone"),
  editInfo: WhoCan.default("everyone"),
  pinMessages: WhoCan.default("everyone"),
});
export type GroupPermissions = z.infer<typeof GroupPermissions>;

/**
 * Taken from the keys of GroupPermissions, so a permission added there is accepted here and in the
 * conversation.permission event too.
 */
export const GroupPermission = GroupPermissions.keyof();
export type GroupPermission = z.infer<typeof GroupPermission>;

/**
 * The same values that GroupPermissions.parse({}) gives. Only the type ties the two together, so a
 * changed default has to be changed in both places.
 */
export const DEFAULT_GROUP_PERMISSIONS: Readonly<GroupPermissions> = {
  addMembers: "everyone",
  editInfo: "everyone",
  pinMessages: "everyone",
};

/**
 * postMessages has no counterpart in GroupPermissions; among the events, posting has a type of its
 * own, conversation.posting.
 */
export const UpdatePermissionsRequest = z
  .object({ addMembers: WhoCan, editInfo: WhoCan, pinMessages: WhoCan, postMessages: WhoCan })
  .partial()
  .refine(hasAnyMember, "Nothing to change");
export type UpdatePermissionsRequest = z.infer<typeof UpdatePermissionsRequest>;

/**
 * Tests for what a role is not, so a role added to the enum would count as an admin here.
 */
export function isGroupAdmin(role: MemberRole): boolean {
  return role !== "member";
}

export function allows(whoCan: WhoCan, role: MemberRole): boolean {
  return whoCan === "everyone" || isGroupAdmin(role);
}

/**
 * Nobody removes an owner, and admins cannot remove each other. Roles are compared, not users, so
 * callers have to treat somebody leaving on their own separately.
 */
export function canRemoveMember(actor: MemberRole, member: MemberRole): boolean {
  if (actor === "owner") return member !== "owner";
  return actor === "admin" && member === "member";
}

// Invite links of groups

/** The secret part of a group's link. */
export const GroupInviteToken = base64UrlText(22, 22);
export type GroupInviteToken = z.infer<typeof GroupInviteToken>;

export const GroupInviteLinkResponse = z.object({ token: GroupInviteToken.nullable() });
export type GroupInviteLinkResponse = z.infer<typeof GroupInviteLinkResponse>;

export const GroupInvitePreview = z.object({
  conversationId: Uuid,
  name: z.string().nullable(),
  avatarBlobId: Uuid.nullable(),
  memberCount: z.int().nonnegative(),
  /** The asking user is already in the group. */
  member: z.boolean(),
});
export type GroupInvitePreview = z.infer<typeof GroupInvitePreview>;

// Calls and history

/** A call's ring has reached this phone. */
export const CallRangRequest = z.object({ callId: Uuid, ringId: Uuid.optional() });
export type CallRangRequest = z.infer<typeof CallRangRequest>;

/** An address carries numbers as text, hence `coerce`. */
export const PageQuery = z
  .object({
    beforeSeq: z.coerce.number().int().positive(),
    afterSeq: z.coerce.number().int().nonnegative(),
    limit: z.coerce.number().int().min(1).max(LIMITS.SYNC_PAGE_SIZE),
  })
  .partial();
export type PageQuery = z.infer<typeof PageQuery>;

/** null counts: it takes a photo, a lifetime or a text away. */
function hasAnyMember(request: object) {
  // Sees the parsed request, from which unknown keys are gone: { unheardOf: 1 } arrives as {} and
  // gives false. A key that is present but undefined counts as missing.
  return Object.values(request).some((value) => value !== undefined);
}
