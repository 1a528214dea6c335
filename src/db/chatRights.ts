/*
 * Turns the stored row of a chat and the stored role of a person into what that person may do
 * there. `chatRights` reads both rows and passes them through `rightsOf`, which fills the gaps, to
 * `rightsIn`, which decides. Callers that already hold the rows or the parsed values can enter at
 * either of the later two.
 */
import { and, eq } from "drizzle-orm";
import { allows, DEFAULT_GROUP_PERMISSIONS, GroupPermissions, isGroupAdmin } from "../model/conversations";
import { type ConversationKind, type MemberRole, NotifyLevel } from "../model/enumerations";
import type { AppDatabase } from "./handle";
import type { ConversationMember } from "./peopleQueries";
import { given, prepared } from "./prepared";
import { conversationMembers, conversations } from "./schema/chats";

interface ChatSettings {
  permissions: GroupPermissions;
  /** As stored: it counts only while the chat is muted. */
  notifyLevel: NotifyLevel | null;
}

/** What somebody may do in a chat. */
export interface ChatRights {
  role: MemberRole;
  admin: boolean;
  addMembers: boolean;
  editInfo: boolean;
  pinMessages: boolean;
}

export function chatSettings(db: AppDatabase, conversationId: string): ChatSettings {
  return settingsFrom(storedSettings(db).get({ conversationId }));
}

export function chatRights(db: AppDatabase, conversationId: string, myUserId: string): ChatRights {
  return rightsOf(
    storedSettings(db).get({ conversationId }),
    storedRole(db).get({ conversationId, myUserId }),
  );
}

/** From the rows as stored. */
export function rightsOf(
  chat: { kind: ConversationKind; permissions: unknown } | undefined,
  member: Pick<ConversationMember, "role"> | undefined,
): ChatRights {
  // A chat without a row is treated as a direct one, so its info can be edited and messages
  // pinned, but nobody can be added.
  return rightsIn(chat?.kind ?? "direct", roleOf(member), permissionsFrom(chat?.permissions));
}

export function rightsIn(
  kind: ConversationKind,
  role: MemberRole,
  permissions: Readonly<GroupPermissions>,
): ChatRights {
  // In a direct chat neither role nor permissions matter: both people get the same rights, and
  // nobody is an admin, whatever role is stored.
  if (kind === "direct") return { role, admin: false, addMembers: false, editInfo: true, pinMessages: true };
  return {
    role,
    admin: isGroupAdmin(role),
    addMembers: allows(permissions.addMembers, role),
    editInfo: allows(permissions.editInfo, role),
    pinMessages: allows(permissions.pinMessages, role),
  };
}

export function roleOf(member: Pick<ConversationMember, "role"> | undefined): MemberRole {
  // Somebody without a row gets the lowest standing the code assumes, that of a plain member.
  return member?.role ?? "member";
}

type Member = Pick<ConversationMember, "userId" | "role" | "joinedAt" | "leftAt">;

/** Who takes a group over when its owner leaves: whoever joined first, admins before the others. */
export function nextOwner(members: readonly Member[], myUserId: string): Member | undefined {
  // `filter` makes a new array, so sorting leaves the caller's list alone.
  const candidates = members
    .filter(({ userId, leftAt }) => leftAt === null && userId !== myUserId)
    .sort((a, b) => a.joinedAt - b.joinedAt);
  // With a member who joined at 1 and admins who joined at 5 and 9, the admin from 5 is chosen, as
  // `find` takes the first in order of joining. Without an admin it is the member from 1, and
  // undefined if nobody else is left.
  return candidates.find(({ role }) => role === "admin") ?? candidates[0];
}

/** Written by any version of the app, so read with care. */
function settingsFrom(stored?: { permissions: unknown; notifyLevel: unknown }): ChatSettings {
  return {
    permissions: permissionsFrom(stored?.permissions),
    notifyLevel: NotifyLevel.safeParse(stored?.notifyLevel).data ?? null,
  };
}

function permissionsFrom(stored: unknown): GroupPermissions {
  // Permissions that don't parse are replaced as a whole. The defaults are copied, so that a
  // caller who changes the result doesn't change them for every other chat.
  return GroupPermissions.safeParse(stored).data ?? { ...DEFAULT_GROUP_PERMISSIONS };
}

const storedSettings = prepared((db) => {
  const { id, kind, permissions, notifyLevel } = conversations;
  return db
    .select({ kind, permissions, notifyLevel })
    .from(conversations)
    .where(eq(id, given("conversationId")))
    .prepare();
});

const storedRole = prepared((db) => {
  const { conversationId, userId, role } = conversationMembers;
  return db
    .select({ role })
    .from(conversationMembers)
    .where(and(eq(conversationId, given("conversationId")), eq(userId, given("myUserId"))))
    .prepare();
});
