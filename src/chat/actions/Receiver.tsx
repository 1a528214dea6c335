/*
 * Draws one row for a person a message went to: avatar, name, icon and a short state. The caller
 * gives an id and the look, while name and picture come from the chat's facts, so an id not found
 * there still gets a row, as "Unknown". A screen reader meets the row as one element, with `state`
 * read out when no `spoken` is given.
 */
import { StyleSheet, View } from "react-native";
import { t } from "../../foundation/i18n";
import { Avatar } from "../../ui/Avatar";
import { Icon, type IconName } from "../../ui/Icon";
import { ThemedText } from "../../ui/Text";
import { Spacing, useTheme } from "../../ui/theme";
import { useChatFacts } from "../chatControls";

export interface ReceiverProps {
  userId: string;
  icon: IconName;
  /**
   * A key of the theme, not a colour: icon and state text both look it up and so match.
   */
  tint: "accent" | "textSecondary";
  /** How far the message has come with this person. */
  state: string;
  /** What a screen reader says for it. */
  spoken?: string;
}

/** Somebody who got a message. */
export function Receiver({ userId, icon, tint, state, spoken = state }: ReceiverProps) {
  const theme = useTheme();
  const user = useChatFacts().usersById.get(userId);
  const name = user?.displayName ?? t("Unknown");
  return (
    <View accessible accessibilityLabel={`${name}, ${spoken}`} style={styles.receiver}>
      <Avatar id={userId} name={name} size={36} avatarBlobId={user?.avatarBlobId} />
      <ThemedText numberOfLines={1} style={styles.name}>
        {name}
      </ThemedText>
      <Icon name={icon} size={16} color={theme[tint]} />
      <ThemedText type="small" style={{ color: theme[tint] }}>
        {state}
      </ThemedText>
    </View>
  );
}

const styles = StyleSheet.create({
  receiver: {
    alignItems: "center",
    flexDirection: "row",
    gap: Spacing.two,
    paddingHorizontal: Spacing.four,
    paddingVertical: Spacing.two,
  },
  name: { flex: 1, marginLeft: Spacing.one },
});
