import { StyleSheet, View } from "react-native";
import Animated, { FadeIn, ZoomIn, ZoomOut } from "react-native-reanimated";
import type { User } from "../db/peopleQueries";
import { ROW_FOCUS } from "../platform/RowKeys";
import { Avatar } from "../ui/Avatar";
import { Icon } from "../ui/Icon";
import { ROUND_ROW } from "../ui/listRows";
import { PressableScale } from "../ui/PressableScale";
import { ThemedText } from "../ui/Text";
import { useTheme } from "../ui/theme";
import { useNow } from "../ui/useNow";
import { RowEnd } from "./RowEnd";
import { statusLine } from "./status";

interface PersonRowProps {
  user: User;
  /** Below the name, in place of what they say of themselves. */
  detail?: string;
  /** Null where a tap does something at once. */
  isPicked: boolean | null;
  /** Their chat is on its way. */
  isAwaited: boolean;
  disabled: boolean;
  onPress: () => void;
}

export function PersonRow({ user, detail, isPicked, isAwaited, disabled, onPress }: PersonRowProps) {
  const theme = useTheme();
  const status = statusLine(user, useNow());
  return (
    <Animated.View entering={FadeIn.duration(160)}>
      <PressableScale
        {...(isPicked === null
          ? { accessibilityRole: "button" }
          : {
              accessibilityRole: "checkbox",
              accessibilityLabel: user.displayName,
              accessibilityState: { checked: isPicked },
              "aria-checked": isPicked,
            })}
        {...ROW_FOCUS}
        disabled={disabled}
        onPress={onPress}
        scaleTo={0.985}
        style={styles.row}
      >
        <Avatar id={user.id} name={user.displayName} size={44} avatarBlobId={user.avatarBlobId} />
        <View style={styles.words}>
          <ThemedText type="bodyStrong" numberOfLines={1}>
            {user.displayName}
          </ThemedText>
          <ThemedText type="small" secondary numberOfLines={1}>
            {detail ?? status ?? `@${user.username}`}
          </ThemedText>
        </View>
        {isPicked === null && <RowEnd isAwaited={isAwaited} />}
        {isPicked === false && <Icon name="ellipse-outline" size={24} color={theme.textTertiary} />}
        {isPicked && (
          <Animated.View entering={ZoomIn.springify().damping(14)} exiting={ZoomOut.duration(120)}>
            <Icon name="checkmark-circle" size={24} color={theme.accent} />
          </Animated.View>
        )}
      </PressableScale>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  row: { ...ROUND_ROW, paddingVertical: 9 },
  words: { flex: 1, minWidth: 0 },
});
