/*
 * Shows what the user and another person have in common: the state of that person's security code,
 * the groups both are in, and photos from their direct chat. Live queries find the chat and the
 * groups, and the set of hidden chats is applied to the results while drawing. Each row leads on,
 * to the security page or to the group's chat.
 */
import { router } from "expo-router";
import { ChatPicture } from "../chats/ChatPicture";
import { identityOf } from "../crypto/identity";
import type { Conversation } from "../db/conversationQueries";
import { useDbQuery } from "../db/liveQuery";
import { activeMemberIds, type User } from "../db/peopleQueries";
import { directChatWith, groupsInCommon } from "../db/sharedChats";
import { t, tn } from "../foundation/i18n";
import { goToChat } from "../links/goToChat";
import { useHiddenChats } from "../locks/chatLock";
import { Section } from "../ui/controls/Section";
import { useTheme } from "../ui/theme";
import { ProfileRow, ROW_PICTURE } from "./ProfileRow";
import { SharedPhotos } from "./SharedPhotos";

interface WhatWeShareProps {
  person: User;
  meId: string;
  usersById: ReadonlyMap<string, User>;
}

/** Keys, groups and photos. What belongs to locked chats shows only while those are open. */
export function WhatWeShare({ person: { id }, meId, usersById }: WhatWeShareProps) {
  const hiddenChats = useHiddenChats();
  // Undefined when the two have no direct chat; the photos are then left out.
  const chatId = useDbQuery((db) => directChatWith(db, meId, id)?.id, [meId, id], CHAT_TABLES);
  // The member ids are read in the same query as the groups, so a row's picture and its count come
  // from one reading and are renewed together.
  const allGroups = useDbQuery(
    (db) =>
      groupsInCommon(db, meId, id).map((group) => ({ group, memberIds: activeMemberIds(db, group.id) })),
    [meId, id],
    CHAT_TABLES,
  );
  // Filtered outside the query, so that opening or locking a chat needs no new reading. The
  // heading counts what is left: of three groups with one hidden it says two, and doesn't betray
  // the third.
  const groups = allGroups.filter(({ group }) => !hiddenChats.has(group.id));
  return (
    <>
      <Section label={t("ENCRYPTION")}>
        <SecurityCodeRow userId={id} />
      </Section>
      {groups.length > 0 && (
        <Section label={tn(groups.length, "1 GROUP IN COMMON", "{count} GROUPS IN COMMON")}>
          {groups.map(({ group, memberIds }) => (
            <GroupRow key={group.id} {...{ group, memberIds, usersById, meId }} />
          ))}
        </Section>
      )}
      {chatId && !hiddenChats.has(chatId) && <SharedPhotos chatId={chatId} />}
    </>
  );
}

/**
 * Read only while a component renders, when the module has long run, so it may stand below its
 * use. Both tables are named because someone joining or leaving can change the results without a
 * change to the conversation itself.
 */
const CHAT_TABLES = ["conversations", "conversation_members"] as const;

function SecurityCodeRow({ userId }: { userId: string }) {
  const theme = useTheme();
  const identity = useDbQuery((db) => identityOf(db, userId), [userId], ["identity_keys"]);
  // A verification outweighs an earlier change of key: with both times set, the row says
  // "Verified".
  const isVerified = Boolean(identity?.verifiedAt);
  // Shown only while unverified. A person whose identity isn't known yet gets the second text, as
  // does one whose key has not changed.
  const unverified = identity?.changedAt
    ? t("Changed recently. Compare it again.")
    : t("Compare it to be sure your chats are private.");
  return (
    <ProfileRow
      icon={isVerified ? "shield-checkmark" : "lock-closed"}
      iconColor={isVerified ? theme.success : undefined}
      title={t("Security code")}
      detail={isVerified ? t("Verified") : unverified}
      onPress={() => router.navigate({ pathname: "/security/[userId]", params: { userId } })}
    />
  );
}

interface GroupRowProps {
  group: Conversation;
  memberIds: string[];
  usersById: ReadonlyMap<string, User>;
  meId: string;
}

function GroupRow({ group, memberIds, usersById, meId }: GroupRowProps) {
  // Stands in for a missing name only; an empty one would be kept. The picture gets the same title
  // as the row.
  const title = group.name ?? t("Group");
  return (
    <ProfileRow
      picture={
        <ChatPicture
          item={{ conversation: group, memberIds }}
          {...{ title, usersById, meId }}
          size={ROW_PICTURE}
        />
      }
      title={title}
      detail={t("{length} members", { length: memberIds.length })}
      onPress={() => goToChat(group.id)}
    />
  );
}
