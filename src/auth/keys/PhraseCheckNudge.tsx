/*
 * Shows a card that leads to the phrase check, once the time kept in the preferences has come.
 * Without a planned time it first stores one, so the question doesn't depend on any other screen
 * having set it up.
 */
import { router } from "expo-router";
import { useEffect } from "react";
import { useE2eeStore } from "../../crypto/e2eeStore";
import { t } from "../../foundation/i18n";
import { usePrefsStore } from "../../foundation/prefs";
import { Button } from "../../ui/Button";
import { NudgeCard } from "../../ui/controls/NudgeCard";
import { useTheme } from "../../ui/theme";
import { firstPhraseCheck, PHRASE_CHECK_SNOOZE_MS, phraseCheckDue } from "./phraseCheck";

/** Among the cards above the chats: asks now and then whether the recovery phrase is still at hand. */
export function PhraseCheckNudge() {
  const isReady = useE2eeStore((store) => store.status === "ready");
  const phraseCheck = usePrefsStore((prefs) => prefs.phraseCheck);
  const isPlanned = phraseCheck.after > 0;

  useEffect(() => {
    // Waits for the keys to be ready, and runs only while nothing is planned, so a later start of
    // the app doesn't push the date back.
    if (isReady && !isPlanned) usePrefsStore.getState().set({ phraseCheck: firstPhraseCheck(Date.now()) });
  }, [isReady, isPlanned]);

  return isReady && phraseCheckDue(phraseCheck, Date.now()) && <Question />;
}

function Question() {
  const { accent } = useTheme();
  return (
    <NudgeCard
      icon="key"
      tint={accent}
      title={t("Do you still have your recovery phrase?")}
      text={t("It unlocks your chats on a new phone if this one is lost. Checking takes a few seconds.")}
    >
      <Button title={t("Later")} variant="ghost" onPress={snooze} />
      <Button title={t("Check it")} onPress={() => router.navigate("/phrase-check")} />
    </NudgeCard>
  );
}

/**
 * Moves only the date and keeps the rest of the plan: putting the question off counts neither as a
 * passed nor as a failed check.
 */
function snooze() {
  const { phraseCheck, set } = usePrefsStore.getState();
  set({ phraseCheck: { ...phraseCheck, after: Date.now() + PHRASE_CHECK_SNOOZE_MS } });
}
