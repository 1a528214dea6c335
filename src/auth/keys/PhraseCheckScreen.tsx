/*
 * Quizzes the person on the recovery phrase and plans the next check from the outcome. Check holds
 * all the state and picks the page: Start until the owner is confirmed, then Quiz, and from there
 * Passed or Rewrite. A result is final for as long as the screen is mounted, except that giving up
 * leads to Rewrite. Leaving the app takes back the confirmation and hides the words, but keeps the
 * result.
 */
import { router } from "expo-router";
import { type ReactNode, useEffect, useEffectEvent, useState } from "react";
import { StyleSheet, View } from "react-native";
import { useE2eeStore } from "../../crypto/e2eeStore";
import { t } from "../../foundation/i18n";
import { usePrefsStore } from "../../foundation/prefs";
import { confirmOwner } from "../../locks/confirmOwner";
import { appState } from "../../platform/appState";
import { Button } from "../../ui/Button";
import { Card } from "../../ui/controls/Card";
import { GateError } from "../../ui/GateLayout";
import { GateMark } from "../../ui/GateMark";
import type { IconName } from "../../ui/Icon";
import { Screen } from "../../ui/Screen";
import { ThemedText } from "../../ui/Text";
import { Spacing } from "../../ui/theme";
import { recoveryWords } from "./keySetup";
import { PhraseQuiz, type PhraseQuizState, usePhraseQuiz } from "./PhraseQuiz";
import { daysToNextCheck, nextPhraseCheck } from "./phraseCheck";
import { WordGrid } from "./WordGrid";

/** Wrong picks that make a check fail. */
const TOO_MANY_MISSES = 3;

/** Has the person show that the written recovery phrase is still there, or write it down again. */
export function PhraseCheckScreen() {
  const isReady = useE2eeStore((store) => store.status === "ready");
  // The words are asked for only once the keys are ready; until then the screen stays empty.
  const words = isReady ? recoveryWords() : null;
  return (
    <Screen header scroll>
      {words && <Check words={words} />}
    </Screen>
  );
}

function Check({ words }: { words: string[] }) {
  // Held here and not in Quiz, so the questions, the right answers and the count of misses outlast
  // a return to Start. Leaving the app in the middle doesn't wipe the misses.
  const quiz = usePhraseQuiz(words);
  const [isOwner, setOwner] = useState(false);
  const [result, setResult] = useState<"passed" | "rewrite" | null>(null);
  const [isRevealed, setRevealed] = useState(false);

  // As an effect event it reads the current misses without making them a dependency. Two misses
  // still pass, the third fails, and the verdict falls only when every question is answered. The
  // plan is stored before the result is set, because Passed reads its number of days from that
  // plan.
  const judge = useEffectEvent(() => {
    const isPassed = quiz.misses < TOO_MANY_MISSES;
    planNextCheck(isPassed);
    setResult(isPassed ? "passed" : "rewrite");
  });
  useEffect(() => {
    // The result guards against a second verdict, which would plan the next check twice.
    if (quiz.complete && !result) judge();
  }, [quiz.complete, result]);

  // Whoever picks the phone up next must not find the words there.
  useEffect(
    () =>
      appState.onChange((phase) => {
        if (phase === "active") return;
        setRevealed(false);
        setOwner(false);
      }),
    [],
  );

  // Serves both for giving up in the quiz and for the button in Rewrite, and asks for the owner
  // each time. Giving up without a result counts as a failed check; after a failed quiz the plan
  // is already stored, so showing the words again must not change it.
  const reveal = async () => {
    if (!(await confirmOwner(t("Show your recovery phrase")))) return;
    if (!result) planNextCheck(false);
    setResult("rewrite");
    setRevealed(true);
  };

  if (result === "passed") return <Passed />;
  if (result === "rewrite") return <Rewrite words={words} isRevealed={isRevealed} onReveal={reveal} />;
  if (!isOwner) {
    // A refused confirmation leaves isOwner false, and Start stays.
    return <Start onStart={async () => setOwner(await confirmOwner(t("Check your recovery phrase")))} />;
  }
  return <Quiz words={words} quiz={quiz} onGiveUp={reveal} />;
}

function planNextCheck(isPassed: boolean) {
  const { phraseCheck, set } = usePrefsStore.getState();
  set({ phraseCheck: nextPhraseCheck(phraseCheck, isPassed, Date.now()) });
}

/** The questions give the words away to whoever may guess for long enough. */
function Start({ onStart }: { onStart: () => void }) {
  return (
    <>
      <Intro />
      <Button title={t("Check your recovery phrase")} icon="checkmark-done" onPress={onStart} />
    </>
  );
}

function Intro() {
  return (
    <Head icon="key" title={t("Do you still have your recovery phrase?")}>
      {t("Get the 12 words you wrote down, and tap the right one for each number.")}
    </Head>
  );
}

interface QuizProps {
  words: string[];
  quiz: PhraseQuizState;
  onGiveUp: () => void;
}

/**
 * From the third miss on the error is shown, but the questions stay open: the person can finish
 * them, which leads to Rewrite, or give up.
 */
function Quiz({ words, quiz, onGiveUp }: QuizProps) {
  return (
    <>
      <Intro />
      <PhraseQuiz words={words} state={quiz} />
      {quiz.misses >= TOO_MANY_MISSES && (
        <GateError text={t("Those don't match. Check the order of the words you wrote down.")} />
      )}
      <Button
        title={t("I can't find it")}
        accessibilityHint={t("Shows the phrase so you can write it down again")}
        variant="ghost"
        onPress={onGiveUp}
      />
    </>
  );
}

function Passed() {
  const days = usePrefsStore((prefs) => daysToNextCheck(prefs.phraseCheck));
  return (
    <>
      <Head icon="shield-checkmark" title={t("That's your phrase")}>
        {t("Keep it where it is. We'll ask again in {days} days.", { days })}
      </Head>
      <Button title={t("Done")} size="lg" onPress={() => router.back()} />
    </>
  );
}

interface RewriteProps {
  words: string[];
  isRevealed: boolean;
  onReveal: () => void;
}

/**
 * After a failed quiz the words are still hidden behind the button; after giving up they are shown
 * at once, since reveal has just confirmed the owner. Leaving the app brings the button back.
 */
function Rewrite({ words, isRevealed, onReveal }: RewriteProps) {
  return (
    <>
      <Head icon="create" title={t("Write it down again")}>
        {t(
          "Without these 12 words, a new phone can't read your chats if this one is lost. Write them on paper, in order, and keep it somewhere safe.",
        )}
      </Head>
      <Card style={styles.words}>
        {isRevealed ? (
          <>
            <WordGrid words={words} />
            <Button title={t("I wrote it down")} icon="checkmark" onPress={() => router.back()} />
          </>
        ) : (
          <Button title={t("Show recovery phrase")} icon="key" onPress={onReveal} />
        )}
      </Card>
      <ThemedText type="small" secondary style={styles.centered}>
        {t("We'll check with you again in a few days.")}
      </ThemedText>
    </>
  );
}

function Head({ icon, title, children }: { icon: IconName; title: string; children: ReactNode }) {
  return (
    <View style={styles.head}>
      <GateMark icon={icon} />
      <ThemedText type="title" accessibilityRole="header" style={styles.centered}>
        {title}
      </ThemedText>
      <ThemedText secondary style={styles.centered}>
        {children}
      </ThemedText>
    </View>
  );
}

const styles = StyleSheet.create({
  head: { alignItems: "center", gap: Spacing.two },
  centered: { textAlign: "center" },
  words: { gap: Spacing.three },
});
