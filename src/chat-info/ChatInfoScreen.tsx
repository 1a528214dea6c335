/*
 * Builds the details page of one chat from the route's id, behind that chat's lock. What is known
 * of the chat, the functions that change it and the open sheet are merged into one context, from
 * which the cards and sheets below take what they need. Which cards appear depends on the kind of
 * chat, on the person's rights and on whether they have left.
 */
import { Stack, useLocalSearchParams } from "expo-router";
import { useState } from "react";
import { StyleSheet } from "react-native";
import { t } from "../foundation/i18n";
import { BehindChatLock } from "../locks/LockedGate";
import { EmptyState } from "../ui/EmptyState";
import { Screen } from "../ui/Screen";
import { ThemedView } from "../ui/Text";
import { useInFront } from "../ui/useInFront";
import { ContactCard } from "./ContactCard";
import { EndButtons } from "./EndButtons";
import { GroupNameField } from "./GroupNameField";
import { Hero } from "./Hero";
import { InfoPageContext, type OpenSheet } from "./infoPage";
import { MembersSection } from "./MembersSection";
import { PermissionsSection } from "./PermissionsSection";
import { SettingsCard } from "./SettingsCard";
import { Sheets } from "./Sheets";
import { ShortcutsCard } from "./ShortcutsCard";
import { useChanges } from "./useChanges";
import { useChatInfo } from "./useChatInfo";
import { WelcomeCard } from "./WelcomeCard";

export function ChatInfoScreen() {
  const { id } = useLocalSearchParams<{ id: string }>();
  // The key makes another id start afresh, so a sheet opened for one chat can't stay open over the
  // next.
  return (
    <BehindChatLock conversationId={id}>
      <ChatDetails key={id} id={id} />
    </BehindChatLock>
  );
}

function ChatDetails({ id }: { id: string }) {
  const info = useChatInfo(id);
  // Hooks must run in the same order at each render, so this one comes before the early return and
  // has to cope with missing info.
  const changes = useChanges(info?.meId ?? "");
  const isInFront = useInFront();
  // Holds at most one sheet, and null while none is open.
  const [sheet, show] = useState<OpenSheet | null>(null);
  if (!info) return <NoChat />;

  const { chat, isGroup, isActiveGroup, canEditGroup, otherUser, rights } = info;
  // For example, a group that was left loses its settings and end buttons but still shows its
  // members, and a chat with oneself has no members section.
  return (
    <InfoPageContext value={{ ...info, ...changes, isInFront, sheet, show }}>
      {/* Again, since a closed lock puts another title there. */}
      <Stack.Screen options={{ title: t("Details") }} />
      <Screen scroll header>
        <Hero />
        {isGroup && <GroupNameField />}
        {canEditGroup && <WelcomeCard />}
        {!chat.left && <SettingsCard />}
        <ShortcutsCard />
        {otherUser && !otherUser.deleted && <ContactCard user={otherUser} />}
        {!chat.noteToSelf && <MembersSection />}
        {isActiveGroup && rights.admin && <PermissionsSection />}
        {!chat.left && <EndButtons />}
      </Screen>
      <Sheets />
    </InfoPageContext>
  );
}

/**
 * Takes the place of the whole page and is rendered outside the context, so nothing in it may ask
 * for the page's info.
 */
function NoChat() {
  return (
    <ThemedView style={styles.noChat}>
      <EmptyState
        icon="chatbubbles-outline"
        title={t("Nothing here")}
        text={t("You are no longer in this conversation.")}
      />
    </ThemedView>
  );
}

const styles = StyleSheet.create({ noChat: { flex: 1, justifyContent: "center" } });
