import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import Animated, { FadeInUp, FadeOutUp } from "react-native-reanimated";
import { t } from "../../foundation/i18n";
import { usePrefsStore } from "../../foundation/prefs";
import { Button } from "../../ui/Button";
import type { Color } from "../../ui/colors";
import { Card } from "../../ui/controls/Card";
import { Icon, type IconName } from "../../ui/Icon";
import { ThemedText } from "../../ui/Text";
import { Spacing } from "../../ui/theme";

const SNOOZE_MS = 7 * 24 * 60 * 60 * 1000;

interface NudgeProps {
  icon: IconName;
  tint: Color;
  /** Of the card; its own without one. */
  border?: Color;
  title: string;
  text: string;
  /** The button that does something about it. */
  children: ReactNode;
}

/** A card above the chats that can be put off for a week. */
export function Nudge({ icon, tint, border, title, text, children }: NudgeProps) {
  return (
    <Animated.View entering={FadeInUp.duration(220)} exiting={FadeOutUp.duration(180)} style={styles.place}>
      <Card style={border && { borderColor: border, borderWidth: 1 }}>
        <View style={styles.head}>
          <Icon name={icon} size={20} color={tint} />
          <ThemedText type="bodyStrong" style={styles.title}>
            {title}
          </ThemedText>
        </View>
        <ThemedText type="small" secondary>
          {text}
        </ThemedText>
        <View style={styles.buttons}>
          <Button title={t("Not now")} variant="ghost" onPress={snooze} />
          {children}
        </View>
      </Card>
    </Animated.View>
  );
}

export function useIsSnoozed(): boolean {
  return Date.now() < usePrefsStore((prefs) => prefs.checkupNudgeAfter);
}

function snooze() {
  usePrefsStore.getState().set({ checkupNudgeAfter: Date.now() + SNOOZE_MS });
}

const styles = StyleSheet.create({
  place: { marginHorizontal: Spacing.three, marginVertical: Spacing.two },
  head: { alignItems: "center", flexDirection: "row", gap: Spacing.two },
  title: { flex: 1 },
  buttons: { flexDirection: "row", flexWrap: "wrap", gap: Spacing.two, justifyContent: "flex-end" },
});
