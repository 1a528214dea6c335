import { z } from "zod";
import { ErrorCode, Platform, ReportReason } from "./enumerations";
import { LIMITS, USERNAME_RE } from "./limits";
import { IsoDate, text, textUpTo, trimmedText, Uuid, units } from "./scalars";

export const Username = z
  .string()
  .trim()
  .toLowerCase()
  .check(units(LIMITS.MIN_USERNAME_CHARS, LIMITS.MAX_USERNAME_CHARS))
  .regex(USERNAME_RE, "Only lowercase letters, digits and underscores");
export type Username = z.infer<typeof Username>;

export const Password = text(LIMITS.MIN_PASSWORD_CHARS, LIMITS.MAX_PASSWORD_CHARS);
export type Password = z.infer<typeof Password>;

// An old password may be shorter than new ones must be.
const CurrentPassword = text(1, LIMITS.MAX_PASSWORD_CHARS);

export const DisplayName = trimmedText(1, LIMITS.MAX_DISPLAY_NAME_CHARS);
export type DisplayName = z.infer<typeof DisplayName>;

export const AppLanguage = z.enum(["en", "es"]);
export type AppLanguage = z.infer<typeof AppLanguage>;

export const UserStatus = z.object({
  emoji: textUpTo(16).nullable(),
  text: trimmedText(0, LIMITS.MAX_STATUS_TEXT_CHARS),
  expiresAt: IsoDate.nullable(),
});
export type UserStatus = z.infer<typeof UserStatus>;

/** A birthday without its year, "02-29". */
export const MonthDay = z
  .string()
  .regex(/^\d{2}-\d{2}$/)
  .refine(isDayOfYear, "Not a day of the year");
export type MonthDay = z.infer<typeof MonthDay>;

// The point is looked for ahead of the match: two open-ended runs around it would take seconds on a long text.
export const ProfileLink = trimmedText(0, LIMITS.MAX_PROFILE_LINK_CHARS).regex(
  /^https?:\/\/(?=\S+\.\S)\S+$/i,
  "Links start with https://",
);
export type ProfileLink = z.infer<typeof ProfileLink>;

// Signing up and in

export const DeviceInfo = z.object({
  platform: Platform,
  name: trimmedText(1, 64),
  appVersion: trimmedText(1, 32),
  language: AppLanguage.optional(),
});
export type DeviceInfo = z.infer<typeof DeviceInfo>;

export const RegisterRequest = z.object({
  inviteCode: trimmedText(1, 32),
  username: Username,
  password: Password,
  displayName: DisplayName,
  device: DeviceInfo,
});
export type RegisterRequest = z.infer<typeof RegisterRequest>;

export const LoginRequest = z.object({
  username: Username,
  password: Password,
  device: DeviceInfo,
});
export type LoginRequest = z.infer<typeof LoginRequest>;

export const SocketTicketResponse = z.object({ ticket: z.string() });
export type SocketTicketResponse = z.infer<typeof SocketTicketResponse>;

// Profiles

export const PublicUser = z.object({
  id: Uuid,
  username: z.string(),
  displayName: z.string(),
  avatarBlobId: Uuid.nullable(),
  locationSharing: z.boolean(),
  createdAt: IsoDate,
  deleted: z.boolean().default(false),
  status: UserStatus.nullable().default(null),
  bio: z.string().nullable().default(null),
  city: z.string().nullable().default(null),
  birthday: z.string().nullable().default(null),
  links: z.array(z.string()).default([]),
  coverBlobId: Uuid.nullable().default(null),
});
export type PublicUser = z.infer<typeof PublicUser>;

/** The signed-in user, with the settings that the service applies for them. */
export const Me = PublicUser.extend({
  isAdmin: z.boolean(),
  pushPreviews: z.boolean(),
  sendReadReceipts: z.boolean(),
  /** Absent means true. */
  reactionPushes: z.boolean().optional(),
  /** Absent means false. */
  ringInMutedChats: z.boolean().optional(),
  /** Absent means false. */
  sharesPresence: z.boolean().optional(),
});
export type Me = z.infer<typeof Me>;

export const AuthResponse = z.object({ token: z.string(), deviceId: Uuid, user: Me });
export type AuthResponse = z.infer<typeof AuthResponse>;

export const UpdateMeRequest = z
  .object({
    displayName: DisplayName,
    locationSharing: z.boolean(),
    pushPreviews: z.boolean(),
    sendReadReceipts: z.boolean(),
    avatarBlobId: Uuid.nullable(),
    status: UserStatus.refine(
      (status) => Boolean(status.emoji || status.text),
      "A status needs an emoji or some text",
    ).nullable(),
    bio: trimmedText(0, LIMITS.MAX_BIO_CHARS).nullable(),
    city: trimmedText(0, LIMITS.MAX_CITY_CHARS).nullable(),
    birthday: MonthDay.nullable(),
    links: z.array(ProfileLink).max(LIMITS.MAX_PROFILE_LINKS),
    coverBlobId: Uuid.nullable(),
    reactionPushes: z.boolean(),
    ringInMutedChats: z.boolean(),
    sharesPresence: z.boolean(),
  })
  .partial();
export type UpdateMeRequest = z.infer<typeof UpdateMeRequest>;

export const UsersResponse = z.object({ users: z.array(PublicUser) });
export type UsersResponse = z.infer<typeof UsersResponse>;

export const BlocksResponse = z.object({ userIds: z.array(Uuid) });
export type BlocksResponse = z.infer<typeof BlocksResponse>;

// Passwords and passkeys

export const ChangePasswordRequest = z.object({
  currentPassword: CurrentPassword,
  newPassword: Password,
});
export type ChangePasswordRequest = z.infer<typeof ChangePasswordRequest>;

export const DeleteAccountRequest = z.object({ password: CurrentPassword });
export type DeleteAccountRequest = z.infer<typeof DeleteAccountRequest>;

/** Written by the service for the device's passkey facility, or by that one for the service; we read neither. */
const PasskeyData = z.record(z.string(), z.unknown());

export const PasskeyOptionsResponse = z.object({ challengeId: z.string(), options: PasskeyData });
export type PasskeyOptionsResponse = z.infer<typeof PasskeyOptionsResponse>;

export const PasskeyAddOptionsRequest = z.object({ password: CurrentPassword });
export type PasskeyAddOptionsRequest = z.infer<typeof PasskeyAddOptionsRequest>;

export const AddPasskeyRequest = z.object({
  challengeId: text(1, 64),
  name: trimmedText(1, 64),
  credential: PasskeyData,
});
export type AddPasskeyRequest = z.infer<typeof AddPasskeyRequest>;

export const PasskeySignInRequest = z.object({
  challengeId: text(1, 64),
  credential: PasskeyData,
  device: DeviceInfo,
});
export type PasskeySignInRequest = z.infer<typeof PasskeySignInRequest>;

export const PasskeyView = z.object({
  id: Uuid,
  name: z.string(),
  createdAt: IsoDate,
  lastUsedAt: IsoDate.nullable(),
});
export type PasskeyView = z.infer<typeof PasskeyView>;

export const PasskeysResponse = z.object({ passkeys: z.array(PasskeyView) });
export type PasskeysResponse = z.infer<typeof PasskeysResponse>;

// Devices

export const Device = z.object({
  id: Uuid,
  platform: Platform,
  name: z.string(),
  appVersion: z.string(),
  hasPushToken: z.boolean(),
  lastSeenAt: IsoDate.nullable(),
  createdAt: IsoDate,
  /** This is the device that asks. */
  current: z.boolean(),
});
export type Device = z.infer<typeof Device>;

export const DevicesResponse = z.object({ devices: z.array(Device) });
export type DevicesResponse = z.infer<typeof DevicesResponse>;

export const UpdateDeviceRequest = z
  .object({
    pushToken: textUpTo(1024).nullable(),
    voipToken: textUpTo(256).nullable(),
    name: trimmedText(1, 64),
    appVersion: trimmedText(1, 32),
    language: AppLanguage,
    lockedChats: z.array(Uuid).max(LIMITS.MAX_LOCKED_CHATS),
    /** Another account is in use on this phone. */
    parked: z.boolean(),
  })
  .partial();
export type UpdateDeviceRequest = z.infer<typeof UpdateDeviceRequest>;

// Invites to the app

export const CreateInviteRequest = z.object({
  note: trimmedText(0, LIMITS.MAX_INVITE_NOTE_CHARS).optional(),
});
export type CreateInviteRequest = z.infer<typeof CreateInviteRequest>;

export const InviteView = z.object({
  id: Uuid,
  note: z.string().nullable(),
  createdAt: IsoDate,
  expiresAt: IsoDate.nullable(),
  usedAt: IsoDate.nullable(),
  usedBy: Uuid.nullable(),
  revokedAt: IsoDate.nullable(),
});
export type InviteView = z.infer<typeof InviteView>;

export const CreateInviteResponse = z.object({ code: z.string(), invite: InviteView });
export type CreateInviteResponse = z.infer<typeof CreateInviteResponse>;

export const InvitesResponse = z.object({ invites: z.array(InviteView) });
export type InvitesResponse = z.infer<typeof InvitesResponse>;

/** The code stands behind "#", so it stays out of the address that a web server sees and logs. */
export function inviteLink(origin: string, code: string): string {
  return `${origin.replace(/\/+$/, "")}/join#${code}`;
}

// Reports, crashes and errors

export const CreateReportRequest = z.object({
  userId: Uuid,
  reason: ReportReason,
  note: trimmedText(0, LIMITS.MAX_REPORT_NOTE_CHARS).optional(),
  messageId: Uuid.optional(),
  conversationId: Uuid.optional(),
  excerpt: textUpTo(LIMITS.MAX_REPORT_EXCERPT_CHARS).optional(),
});
export type CreateReportRequest = z.infer<typeof CreateReportRequest>;

export const CrashKind = z.enum(["js", "rejection", "render", "native", "anr", "call"]);
export type CrashKind = z.infer<typeof CrashKind>;

export const CrashReport = z.object({
  kind: CrashKind,
  fatal: z.boolean(),
  message: textUpTo(LIMITS.MAX_CRASH_MESSAGE_CHARS),
  stack: textUpTo(LIMITS.MAX_CRASH_STACK_CHARS).optional(),
  screen: textUpTo(200).optional(),
  appVersion: textUpTo(40),
  os: textUpTo(60),
  model: textUpTo(80).optional(),
  at: IsoDate.regex(/Z$/, "Not a time in UTC"),
});
export type CrashReport = z.infer<typeof CrashReport>;

export const CrashReportsRequest = z.object({
  reports: z.array(CrashReport).min(1).max(LIMITS.MAX_CRASH_REPORTS_PER_REQUEST),
});
export type CrashReportsRequest = z.infer<typeof CrashReportsRequest>;

export const ApiErrorBody = z.object({
  error: z.object({ code: ErrorCode, message: z.string(), details: z.unknown().optional() }),
});
export type ApiErrorBody = z.infer<typeof ApiErrorBody>;

function isDayOfYear(monthDay: string) {
  const [month, day] = monthDay.split("-").map(Number);
  const daysInMonth = [31, 29, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31][month - 1] ?? 0;
  return day >= 1 && day <= daysInMonth;
}
