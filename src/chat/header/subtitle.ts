/*
 * Chooses the one line under a chat's title by going through the facts in order of urgency and
 * returning at the first that applies. Typing beats the connection, which beats anything about the
 * person or the group. Direct chats go on to aboutPerson, groups end with their member count.
 */
import type { Conversation } from "../../db/conversationQueries";
import type { User } from "../../db/peopleQueries";
import { t, tn } from "../../foundation/i18n";
import { statusLine } from "../../people/status";
import type { EngineState } from "../../sync/dependencies";
import { presenceText } from "./presenceText";

type ChatKind = Pick<Conversation, "kind" | "noteToSelf" | "channel" | "community">;

interface SubtitleFacts {
  typingNames: readonly string[];
  connection: EngineState;
  /** Undefined for a chat that this phone doesn't have. */
  chat: ChatKind | undefined;
  otherUser: User | undefined;
  presence: { online: boolean; lastSeenAt?: string | null } | undefined;
  /** Me included. */
  memberCount: number;
  now: number;
}

/** The line under a chat's title: what matters most right now. */
export function subtitleOf(facts: SubtitleFacts): string | null {
  const { typingNames, connection, chat, memberCount } = facts;
  if (typingNames.length === 1) return t("{name} is typing…", { name: typingNames[0] });
  if (typingNames.length > 1) return t("{names} are typing…", { names: typingNames.join(", ") });
  if (connection === "offline") return t("Offline");
  // Every state other than offline and synced reads as connecting.
  if (connection !== "synced") return t("Connecting…");
  // An unknown chat comes this way too and is described by its other person, if there is one.
  if (chat?.kind !== "group")
    return chat?.noteToSelf ? t("Only you, on all your devices") : aboutPerson(facts);
  if (chat.channel) return tn(memberCount, "Channel · 1 follower", "Channel · {count} followers");
  if (chat.community) return tn(memberCount, "Community · 1 member", "Community · {count} members");
  return tn(memberCount, "1 member", "{count} members");
}

function aboutPerson({ otherUser, presence, now }: SubtitleFacts): string | null {
  // Null leaves the line out.
  if (!otherUser || otherUser.deleted) return null;
  if (presence?.online) return t("online");
  // A status hides the last-seen time, but being online has already hidden the status. The
  // username is the last resort.
  return statusLine(otherUser, now) ?? presenceText(presence, now) ?? otherUser.username;
}
