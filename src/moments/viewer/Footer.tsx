/*
 * Draws the one button at the foot of a moment, in two versions that share the same Pill. One's
 * own moment gets a line of counts that leads to the people behind them, and a friend's gets an
 * invitation to reply. Both just build a label and pass the press on, so what opens is up to the
 * caller.
 */
import { StyleSheet } from "react-native";
import { t, tn } from "../../foundation/i18n";
import { Icon } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { ThemedText } from "../../ui/Text";
import { Fonts, Radius, Spacing } from "../../ui/theme";

interface AudiencePillProps {
  viewCount: number;
  reactionCount: number;
  onPress: () => void;
}

/** Below a moment of one's own: who has seen it. */
export function AudiencePill({ viewCount, reactionCount, onPress }: AudiencePillProps) {
  const views = tn(viewCount, "1 view", "{count} views");
  // Left out at zero. In English, 3 views and 2 reactions read "👁 3 views · 💬 2 · See who", and
  // without reactions "👁 3 views · See who".
  const reactions = reactionCount > 0 ? ` · 💬 ${reactionCount}` : "";
  return <Pill label={`👁 ${views}${reactions}${t(" · See who")}`} onPress={onPress} />;
}

/** Below a friend's. */
export function ReplyPill({ name, onPress }: { name: string; onPress: () => void }) {
  return <Pill isReply label={t("Reply to {value}", { value: name })} onPress={onPress} />;
}

interface PillProps {
  label: string;
  /**
   * Puts the speech bubble icon before the label.
   */
  isReply?: boolean;
  onPress: () => void;
}

function Pill({ label, isReply, onPress }: PillProps) {
  return (
    <PressableScale accessibilityRole="button" haptic="light" onPress={onPress} style={styles.pill}>
      {isReply && <Icon name="chatbubble-outline" size={17} color="#FFFFFF" />}
      <ThemedText style={styles.label}>{label}</ThemedText>
    </PressableScale>
  );
}

const styles = StyleSheet.create({
  pill: {
    alignItems: "center",
    alignSelf: "center",
    backgroundColor: "rgba(255,255,255,0.18)",
    borderRadius: Radius.pill,
    flexDirection: "row",
    gap: Spacing.two,
    minHeight: 44,
    paddingVertical: Spacing.two,
    paddingHorizontal: 20,
  },
  label: { color: "#FFFFFF", flexShrink: 1, fontFamily: Fonts.semibold, fontSize: 15, textAlign: "center" },
});
