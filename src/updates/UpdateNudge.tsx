import { type ReactNode, useState } from "react";
import { Linking, StyleSheet, View } from "react-native";
import Animated, { FadeInUp, FadeOutUp } from "react-native-reanimated";
import { WEB_ORIGIN } from "../foundation/config";
import { t } from "../foundation/i18n";
import { usePrefsStore } from "../foundation/prefs";
import { Button } from "../ui/Button";
import { Icon } from "../ui/Icon";
import { ThemedText } from "../ui/Text";
import { Radius, Spacing, useTheme } from "../ui/theme";
import { restartIntoUpdate, useAppUpdates } from "./updates";

/** Above the chats: a newer version to install, or one that only waits for a restart. */
export function UpdateNudge() {
  const { ready, build } = useAppUpdates();
  const skippedBuild = usePrefsStore((prefs) => prefs.skippedBuild);
  const [isPutOff, setPutOff] = useState(false);

  if (build && build.version !== skippedBuild) {
    return (
      <NudgeCard
        key="build"
        title={t("Tolvex {version} is out", build)}
        text={t("Download it from {host}. It installs over this one, and your chats stay.", {
          host: new URL(WEB_ORIGIN).host,
        })}
      >
        <Button
          title={t("Later")}
          variant="ghost"
          onPress={() => usePrefsStore.getState().set({ skippedBuild: build.version })}
        />
        <Button title={t("Update")} onPress={() => void Linking.openURL(build.url).catch(() => {})} />
      </NudgeCard>
    );
  }
  if (ready && !isPutOff) {
    return (
      <NudgeCard
        key="restart"
        title={t("A new version of Tolvex is ready")}
        text={t("Restart Tolvex to start using it. It takes a second.")}
      >
        <Button title={t("Later")} variant="ghost" onPress={() => setPutOff(true)} />
        <Button title={t("Restart")} onPress={restartIntoUpdate} />
      </NudgeCard>
    );
  }
  return null;
}

function NudgeCard({ title, text, children }: { title: string; text: string; children: ReactNode }) {
  const theme = useTheme();
  return (
    <Animated.View
      entering={FadeInUp.duration(220)}
      exiting={FadeOutUp.duration(180)}
      style={[styles.card, { backgroundColor: theme.surface, borderColor: theme.border }]}
    >
      <View style={styles.heading}>
        <Icon name="arrow-up-circle" size={22} color={theme.accent} />
        <ThemedText type="bodyStrong" accessibilityRole="header" style={styles.title}>
          {title}
        </ThemedText>
      </View>
      <ThemedText type="small" secondary>
        {text}
      </ThemedText>
      <View style={styles.buttons}>{children}</View>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  card: {
    borderRadius: Radius.lg,
    borderWidth: StyleSheet.hairlineWidth,
    gap: Spacing.two,
    margin: Spacing.three,
    padding: Spacing.three,
  },
  heading: { alignItems: "center", flexDirection: "row", gap: Spacing.two },
  title: { flex: 1 },
  buttons: { flexDirection: "row", flexWrap: "wrap", gap: Spacing.two, justifyContent: "flex-end" },
});
