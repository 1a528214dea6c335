/*
 * Draws the picture, name and subtitle of a chat in its header, and opens the chat's details on a
 * tap. The chat itself comes in as props, while typing, presence and connection come live from
 * their stores. All of these meet in subtitleOf, whose answer may be empty, and then the name
 * stands alone.
 */
import { router } from "expo-router";
import { StyleSheet, View } from "react-native";
import { ChatPicture } from "../../chats/ChatPicture";
import { TypingDots } from "../../chats/TypingDots";
import type { Conversation } from "../../db/conversationQueries";
import type { User } from "../../db/peopleQueries";
import { t } from "../../foundation/i18n";
import { FittingText } from "../../platform/FittingText";
import { useConnectionStore } from "../../sync/connectionStore";
import { usePresenceStore } from "../../sync/presence";
import { PressableScale } from "../../ui/PressableScale";
import { ThemedText, TypeScale } from "../../ui/Text";
import { Fonts, useTheme } from "../../ui/theme";
import { useNow } from "../../ui/useNow";
import { subtitleOf } from "./subtitle";
import { useTypingNames } from "./useTypingNames";
import { VerifiedBadge } from "./VerifiedBadge";

interface ChatTitleProps {
  id: string;
  meId: string;
  title: string;
  /** Undefined for a chat that this phone doesn't have. */
  chat: Pick<Conversation, "kind" | "noteToSelf" | "channel" | "community" | "avatarBlobId"> | undefined;
  otherUser: User | undefined;
  usersById: ReadonlyMap<string, User>;
  activeMemberIds: readonly string[];
}

const AVATAR_SIZE = 34;

/** Who the chat is with and what they are doing; a tap leads to its details. */
export function ChatTitle({ id, meId, title, chat, otherUser, usersById, activeMemberIds }: ChatTitleProps) {
  const theme = useTheme();
  // Passed on to subtitleOf, so that a text that depends on the time can change without any other
  // news.
  const now = useNow();
  const connection = useConnectionStore(({ state }) => state);
  // Picks one person's entry, so news about others doesn't draw the title again. Without a single
  // other person there is no presence to show.
  const presence = usePresenceStore(({ byUser }) => (otherUser ? byUser[otherUser.id] : undefined));
  const typingNames = useTypingNames(id, meId, usersById);
  const memberCount = activeMemberIds.length;
  const subtitle = subtitleOf({ typingNames, connection, chat, otherUser, presence, memberCount, now });
  // Typing brings the dots and the accent color; the words themselves come from subtitleOf.
  const isTyping = typingNames.length > 0;
  // A missing chat counts as no group, so the badge can still show as long as the other person is
  // known.
  const isGroup = chat?.kind === "group";
  // The picture needs a whole conversation: the defaults describe a direct chat without a picture,
  // and the chat's own values, spread last, replace them. If there is no chat, the spread adds
  // nothing. The other person alone stands for the members when known.
  return (
    <PressableScale
      accessibilityRole="button"
      accessibilityLabel={t("{title}, details", { title })}
      onPress={() => router.navigate(`/chat/${id}/info`)}
      scaleTo={0.98}
      style={styles.title}
    >
      <ChatPicture
        item={{
          conversation: { id, kind: "direct", noteToSelf: false, avatarBlobId: null, ...chat },
          memberIds: otherUser ? [otherUser.id] : activeMemberIds,
        }}
        title={title}
        usersById={usersById}
        meId={meId}
        size={AVATAR_SIZE}
      />
      <View style={styles.lines}>
        <View style={styles.line}>
          <ThemedText numberOfLines={1} style={styles.name}>
            {title}
          </ThemedText>
          {!isGroup && otherUser && <VerifiedBadge userId={otherUser.id} size={15} />}
        </View>
        {subtitle && (
          <View style={styles.line}>
            {isTyping && <TypingDots color={theme.accent} size={5} />}
            <FittingText
              minimumFontScale={1}
              style={[styles.subtitle, { color: isTyping ? theme.accent : theme.textSecondary }]}
            >
              {subtitle}
            </FittingText>
          </View>
        )}
      </View>
    </PressableScale>
  );
}

/**
 * In React Native nothing shrinks unless told to. The title, the lines and the name all do, so a
 * long name is cut short and leaves room for the badge.
 */
const styles = StyleSheet.create({
  title: { alignItems: "center", flexDirection: "row", flexShrink: 1, gap: 10, minHeight: 44 },
  lines: { flexShrink: 1 },
  line: { alignItems: "center", flexDirection: "row", gap: 5 },
  name: { flexShrink: 1, fontFamily: Fonts.semibold, fontSize: 16, lineHeight: 20 },
  subtitle: { ...TypeScale.caption, flexShrink: 1, letterSpacing: 0 },
});
