import { StyleSheet, View } from "react-native";
import Animated, { FadeIn } from "react-native-reanimated";
import { t } from "../foundation/i18n";
import { formatStamp } from "../ui/dates";
import { Icon, type IconName } from "../ui/Icon";
import { ThemedText } from "../ui/Text";
import { Radius, Spacing, useTheme } from "../ui/theme";
import { SCAN_PROBLEMS, type ScanProblem } from "./scanProblems";

/** Why the last scan verified nobody. */
export function ScanNotice({ problem, name }: { problem: ScanProblem; name: string }) {
  const { title, text } = SCAN_PROBLEMS[problem];
  return <Notice tint="danger" icon="close-circle" title={t(title)} text={t(text, { name })} isAlert />;
}

interface ChangeNoticeProps {
  changedAt: number | null;
  hasChangedSinceVerified: boolean;
  /** The contact's first name. */
  name: string;
}

/** That the contact has other keys than before. */
export function ChangeNotice({ changedAt, hasChangedSinceVerified, name }: ChangeNoticeProps) {
  if (hasChangedSinceVerified) {
    return (
      <Notice
        tint="warning"
        icon="warning"
        title={t("You verified {name} before", { name })}
        text={
          changedAt === null
            ? t(
                "{name}'s code has changed since. That happens when they reinstall Tolvex, or when someone is trying to listen in. Check the new code before you send anything private.",
                { name },
              )
            : t(
                "{name}'s code has changed since, on {when}. That happens when they reinstall Tolvex, or when someone is trying to listen in. Check the new code before you send anything private.",
                { name, when: formatStamp(changedAt) },
              )
        }
      />
    );
  }
  if (changedAt === null) return null;
  return (
    <Notice
      tint="warning"
      icon="alert-circle"
      text={t(
        "{name}'s code changed on {value}. That happens when they reinstall Tolvex or start over with new keys. Compare it again to be sure.",
        { name, value: formatStamp(changedAt) },
      )}
    />
  );
}

interface NoticeProps {
  tint: "danger" | "warning";
  icon: IconName;
  title?: string;
  text: string;
  /** Screen readers read it at once. */
  isAlert?: boolean;
}

function Notice({ tint, icon, title, text, isAlert }: NoticeProps) {
  const color = useTheme()[tint];
  return (
    <Animated.View
      entering={FadeIn.duration(200)}
      accessibilityRole={isAlert ? "alert" : undefined}
      accessibilityLiveRegion={isAlert ? "assertive" : undefined}
      style={[styles.notice, { borderColor: color }]}
    >
      <View style={[StyleSheet.absoluteFill, styles.veil, { backgroundColor: color }]} />
      <Icon name={icon} size={22} color={color} />
      <View style={styles.words}>
        {title && <ThemedText type="bodyStrong">{title}</ThemedText>}
        <ThemedText type="small">{text}</ThemedText>
      </View>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  notice: {
    borderRadius: Radius.lg,
    borderWidth: StyleSheet.hairlineWidth,
    flexDirection: "row",
    gap: Spacing.three,
    overflow: "hidden",
    padding: Spacing.three,
  },
  veil: { opacity: 0.12 },
  words: { flex: 1, gap: Spacing.one },
});
