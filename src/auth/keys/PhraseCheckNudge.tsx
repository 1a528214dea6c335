import { router } from "expo-router";
import { useEffect } from "react";
import { StyleSheet, View } from "react-native";
import Animated, { FadeInUp, FadeOutUp } from "react-native-reanimated";
import { useE2eeStore } from "../../crypto/e2eeStore";
import { t } from "../../foundation/i18n";
import { usePrefsStore } from "../../foundation/prefs";
import { Button } from "../../ui/Button";
import { Card } from "../../ui/controls/Card";
import { Icon } from "../../ui/Icon";
import { ThemedText } from "../../ui/Text";
import { Spacing, useTheme } from "../../ui/theme";
import { firstPhraseCheck, PHRASE_CHECK_SNOOZE_MS, phraseCheckDue } from "./phraseCheck";

/** Among the cards above the chats: asks now and then whether the recovery phrase is still at hand. */
export function PhraseCheckNudge() {
  const isReady = useE2eeStore((store) => store.status === "ready");
  const phraseCheck = usePrefsStore((prefs) => prefs.phraseCheck);
  const isPlanned = phraseCheck.after > 0;

  useEffect(() => {
    if (isReady && !isPlanned) usePrefsStore.getState().set({ phraseCheck: firstPhraseCheck(Date.now()) });
  }, [isReady, isPlanned]);

  return isReady && phraseCheckDue(phraseCheck, Date.now()) && <NudgeCard />;
}

function NudgeCard() {
  const theme = useTheme();
  return (
    <Animated.View entering={FadeInUp.duration(220)} exiting={FadeOutUp.duration(180)} style={styles.place}>
      <Card>
        <View style={styles.head}>
          <Icon name="key" size={20} color={theme.accent} />
          <ThemedText type="bodyStrong" style={styles.title}>
            {t("Do you still have your recovery phrase?")}
          </ThemedText>
        </View>
        <ThemedText type="small" secondary>
          {t("It unlocks your chats on a new phone if this one is lost. Checking takes a few seconds.")}
        </ThemedText>
        <View style={styles.buttons}>
          <Button title={t("Later")} variant="ghost" onPress={snooze} />
          <Button title={t("Check it")} onPress={() => router.push("/phrase-check")} />
        </View>
      </Card>
    </Animated.View>
  );
}

function snooze() {
  const { phraseCheck, set } = usePrefsStore.getState();
  set({ phraseCheck: { ...phraseCheck, after: Date.now() + PHRASE_CHECK_SNOOZE_MS } });
}

const styles = StyleSheet.create({
  place: { marginHorizontal: Spacing.three, marginVertical: Spacing.two },
  head: { alignItems: "center", flexDirection: "row", gap: Spacing.two },
  title: { flex: 1 },
  buttons: { flexDirection: "row", gap: Spacing.two, justifyContent: "flex-end" },
});
