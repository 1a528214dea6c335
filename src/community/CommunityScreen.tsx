/*
 * Shows a community: its announcement chat, its groups and, for admins, the means to add more. The
 * list of groups comes from the service, while the name, the person's rights and the groups that
 * could be added are read live from the phone's database. Each change of the list goes to the
 * service first and then loads the list again, so no group is moved here ahead of the answer.
 * Chats that are hidden behind a lock are left out of both lists.
 */
import { router, Stack, useLocalSearchParams } from "expo-router";
import { useState } from "react";
import { useAuthStore } from "../auth/authStore";
import { chatRights } from "../db/chatRights";
import { getConversation } from "../db/conversationQueries";
import { useDbQuery } from "../db/liveQuery";
import { api } from "../foundation/endpoints";
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import { goToChat } from "../links/goToChat";
import { useHiddenChats } from "../locks/chatLock";
import { BehindChatLock } from "../locks/LockedGate";
import type { CommunityGroupView } from "../model/views";
import { confirm, tell } from "../ui/ask";
import { Button } from "../ui/Button";
import { Row } from "../ui/controls/Row";
import { RowCard, Section } from "../ui/controls/Section";
import { Icon } from "../ui/Icon";
import { Screen } from "../ui/Screen";
import { BottomSheet, SheetRow } from "../ui/Sheet";
import { TapPause } from "../ui/TapPause";
import { ThemedText } from "../ui/Text";
import { Spacing, useTheme } from "../ui/theme";
import { toast } from "../ui/toast";
import { CommunityGroup } from "./CommunityGroup";
import { groupsToAdd } from "./groupsToAdd";
import { useCommunityGroups } from "./useCommunityGroups";

/** The groups under one roof, with the chat for everybody. */
export function CommunityScreen() {
  const { id } = useLocalSearchParams<{ id: string }>();
  // The lock wraps everything that reads the community, and the key makes another id start afresh,
  // so the groups of the previous one don't show under the new name.
  return (
    <BehindChatLock conversationId={id}>
      <Community key={id} id={id} />
    </BehindChatLock>
  );
}

function Community({ id }: { id: string }) {
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const name = useDbQuery((db) => getConversation(db, id)?.name, [id], ["conversations"]);
  // Decides about the buttons as well as about taking out: without it the rows get no handler.
  const { admin } = useDbQuery((db) => chatRights(db, id, meId), [id, meId], ["conversation_members"]);
  const hiddenChats = useHiddenChats();
  const { groups: allGroups, reload } = useCommunityGroups(id);
  // Null stays null and is not turned into an empty list, since emptyText tells loading from empty
  // by it.
  const groups = allGroups?.filter((group) => !hiddenChats.has(group.id)) ?? null;

  // Asks first, because a long press is easily made by accident. A "no" ends it before anything is
  // sent.
  const takeOut = async (group: CommunityGroupView) => {
    const isSure = await confirm({
      title: t("Take {name} out of the community?", { name: group.name ?? t("this group") }),
      message: t("The group stays as it is, with its members; it is just no longer listed here."),
      action: t("Take out"),
      destructive: true,
    });
    if (!isSure) return;
    try {
      await api.conversations.setInCommunity(id, group.id, false);
      // reload reports its own failures and doesn't throw, so the catch below is about the change
      // itself.
      await reload();
    } catch (error) {
      toast(errorMessage(error), "error");
    }
  };
  return (
    <Screen scroll header>
      <Stack.Screen options={{ title: name ?? t("Community") }} />
      <RowCard>
        <Row
          icon="megaphone"
          tint="#5B4BFF"
          label={t("Announcements")}
          description={t("News from the community’s admins, for all its members")}
          onPress={() => goToChat(id)}
        />
      </RowCard>
      <Section label={t("GROUPS")}>
        {groups?.map((group) => (
          <CommunityGroup
            key={group.id}
            group={group}
            meId={meId}
            onTakeOut={admin ? () => void takeOut(group) : undefined}
          />
        ))}
        {!groups?.length && (
          <ThemedText secondary style={{ padding: Spacing.three }}>
            {emptyText(groups, admin)}
          </ThemedText>
        )}
      </Section>
      {admin && <AdminButtons id={id} meId={meId} onAdded={reload} />}
    </Screen>
  );
}

interface AdminButtonsProps {
  id: string;
  meId: string;
  onAdded: () => Promise<void>;
}

function AdminButtons({ id, meId, onAdded }: AdminButtonsProps) {
  const theme = useTheme();
  const hiddenChats = useHiddenChats();
  const [isOpen, setOpen] = useState(false);
  // Read again when chats or memberships change, so a group that was just made or taken in comes
  // or goes without a reload. Hidden chats are dropped here too, or the sheet would give away
  // their names.
  const candidates = useDbQuery(
    (db) => groupsToAdd(db, id, meId),
    [id, meId],
    ["conversations", "conversation_members"],
  ).filter((group) => !hiddenChats.has(group.id));
  const bringIn = async (groupId: string) => {
    // Closed before the request, so the same group can't be tapped twice and the message about a
    // failure isn't covered by the sheet.
    setOpen(false);
    try {
      await api.conversations.setInCommunity(id, groupId, true);
      // Comes before the reload because the group is in by now, whether or not the list can be
      // loaded.
      toast(t("Group added to the community"), "success");
      await onAdded();
    } catch (error) {
      void tell(t("Could not add the group"), errorMessage(error));
    }
  };
  // The second button needs at least one candidate. The sheet stays outside that condition, so it
  // isn't torn away when its last group is brought in.
  return (
    <>
      <Button
        icon="add"
        title={t("New group in the community")}
        onPress={() => router.navigate({ pathname: "/chat/new", params: { community: id } })}
      />
      {candidates.length > 0 && (
        <Button variant="secondary" title={t("Add a group you run")} onPress={() => setOpen(true)} />
      )}
      <BottomSheet visible={isOpen} title={t("Add a group")} onClose={() => setOpen(false)}>
        {candidates.map((group) => (
          <SheetRow
            key={group.id}
            icon={<Icon name="people-outline" size={22} color={theme.accent} />}
            label={group.name ?? t("Group")}
            onPress={() => void bringIn(group.id)}
          />
        ))}
        <TapPause order={candidates.map((group) => group.id).join()} />
      </BottomSheet>
    </>
  );
}

/**
 * Reached for null and for an empty list, which is also what remains when all groups are hidden.
 * Only admins are told to add one, as only they have the buttons.
 */
function emptyText(groups: readonly CommunityGroupView[] | null, isAdmin: boolean): string {
  if (!groups) return t("Loading…");
  return isAdmin ? t("No groups yet. Add one you run, or make a new one.") : t("No groups yet.");
}
