import { Stack, useNavigation } from "expo-router";
import { StackActions, useRoute } from "expo-router/react-navigation";
import { type ReactNode, useEffect, useRef } from "react";
import { StyleSheet, View } from "react-native";
import { t } from "../foundation/i18n";
import { usePrefsStore } from "../foundation/prefs";
import { Button } from "../ui/Button";
import { Icon } from "../ui/Icon";
import { ThemedText, ThemedView } from "../ui/Text";
import { Spacing, useTheme } from "../ui/theme";
import { useOnScreen } from "../ui/useOnScreen";
import { openLockedChats, useChatLocked, useChatLockStore } from "./chatLock";

/** What screens put into their headers stays there, and would name the chat. */
const BARE_HEADER = {
  headerBackVisible: true,
  headerLeft: undefined,
  headerTitle: undefined,
  headerRight: undefined,
};

interface BehindChatLockProps {
  conversationId: string;
  children: ReactNode;
}

/** For every screen that shows something of a chat: a locked one is shown only while the locked chats are open. */
export function BehindChatLock({ conversationId, children }: BehindChatLockProps) {
  const isClosed = useChatClosed(conversationId);
  useReturnWhen(isClosed);
  if (!isClosed) return children;
  return (
    <>
      <Stack.Screen options={{ ...BARE_HEADER, title: t("Locked chat") }} />
      <ChatGate />
    </>
  );
}

/** Screens with something unfinished, which would be lost with them. They stay, covered. */
const UNFINISHED = ["media/compose", "media/video-note", "plan/[planId]/expense", "plan/edit", "poll/new"];

export function useChatClosed(conversationId: string): boolean {
  const isOpen = useChatLockStore((lock) => lock.open);
  return useChatLocked(conversationId) && !isOpen;
}

export function ChatGate() {
  return (
    <LockedGate
      title={t("This chat is locked")}
      text={t("It opens with Face ID, a fingerprint or the passcode of this phone.")}
    />
  );
}

/**
 * Leaves the screens above the lowest one that shows a locked chat: they were opened from it, and show more of it.
 * Only that one does it, since each knows just how the screens lay before.
 */
function useReturnWhen(isClosed: boolean) {
  const navigation = useNavigation();
  const { key } = useRoute();
  useEffect(() => {
    if (!isClosed) return;
    const { lockedChats } = usePrefsStore.getState();
    const { index, routes } = navigation.getState()!;
    const lowest = routes.findIndex(({ params }) =>
      lockedChats.includes((params as { id?: string })?.id ?? ""),
    );
    if (routes[lowest]?.key !== key || index === lowest) return;
    if (routes.slice(lowest).some(({ name }) => UNFINISHED.includes(name))) return;
    navigation.dispatch(StackActions.pop(index - lowest));
  }, [isClosed, navigation, key]);
}

/** Stands in place of what is locked, until the phone's owner has opened the locked chats. */
export function LockedGate({ title, text }: { title: string; text: string }) {
  const theme = useTheme();
  const isOnScreen = useOnScreen();
  const hasAsked = useRef(false);
  // Once by itself: whoever refuses must not be asked again by the same page.
  useEffect(() => {
    if (!isOnScreen || hasAsked.current) return;
    hasAsked.current = true;
    void openLockedChats();
  }, [isOnScreen]);

  return (
    <ThemedView style={styles.page}>
      <View style={[styles.badge, { backgroundColor: theme.accentSoft }]}>
        <Icon name="lock-closed" size={30} color={theme.accent} />
      </View>
      <ThemedText type="subtitle" accessibilityRole="header" style={styles.words}>
        {title}
      </ThemedText>
      <ThemedText secondary style={styles.words}>
        {text}
      </ThemedText>
      <Button title={t("Unlock")} icon="lock-open-outline" onPress={() => void openLockedChats()} />
    </ThemedView>
  );
}

const styles = StyleSheet.create({
  page: {
    alignItems: "center",
    flex: 1,
    gap: Spacing.three,
    justifyContent: "center",
    padding: Spacing.five,
  },
  badge: { alignItems: "center", borderRadius: 36, height: 72, justifyContent: "center", width: 72 },
  words: { maxWidth: 320, textAlign: "center" },
});
