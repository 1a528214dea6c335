import { type ReactNode, useEffect, useState } from "react";
import { StyleSheet, View } from "react-native";
import { t } from "../../foundation/i18n";
import { Button } from "../../ui/Button";
import { GateError, GateLayout, GatePoint, GateTip } from "../../ui/GateLayout";
import { Icon } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { ThemedText } from "../../ui/Text";
import { Radius, Spacing, useTheme } from "../../ui/theme";
import { useAttempt } from "../../ui/useAttempt";
import { KeySetupError } from "./KeySetupError";
import { draftKeys, earlierKeys, type KeyDraft, turnOnEncryption } from "./keySetup";
import { PhraseQuiz, usePhraseQuiz } from "./PhraseQuiz";
import { failureMessage } from "./restoreMessage";
import { WordGrid } from "./WordGrid";

interface CreateKeysProps {
  /** In place of keys that the account has, and that nobody can restore. */
  startOver?: boolean;
  /** Another device has made keys meanwhile, whose phrase this one can ask for. */
  onOvertaken?: () => void;
  onDone: () => void;
}

/** Makes the account's keys, once their recovery phrase was written down and checked. */
export function CreateKeys({ startOver = false, onOvertaken, onDone }: CreateKeysProps) {
  const [step, setStep] = useState<"intro" | "phrase" | "confirm" | "done">("intro");
  // One for the whole flow: what was written down stays right after going back, and after a failure.
  const [draft] = useState(draftKeys);
  switch (step) {
    case "intro":
      return (
        <Intro startOver={startOver} onNext={() => setStep("phrase")}>
          {startOver && <EarlierKeys onOvertaken={onOvertaken} onBack={() => setStep("done")} />}
        </Intro>
      );
    case "phrase":
      return <ShowPhrase words={draft.words} onNext={() => setStep("confirm")} />;
    case "confirm":
      return (
        <ConfirmPhrase
          draft={draft}
          onBack={() => setStep("phrase")}
          onOvertaken={onOvertaken}
          onConfirmed={() => setStep("done")}
        />
      );
    case "done":
      return <Protected onDone={onDone} />;
  }
}

interface IntroProps {
  startOver: boolean;
  onNext: () => void;
  /** Another way to go on. */
  children: ReactNode;
}

function Intro({ startOver, onNext, children }: IntroProps) {
  return (
    <GateLayout
      icon="lock-closed"
      title={startOver ? t("Start over with new keys") : t("Private by design")}
      subtitle={
        startOver
          ? t("You will get a new recovery phrase. Messages sent before now stay locked on this phone.")
          : t(
              "Tolvex now locks your messages on your phone before they leave. Only the people in the chat can open them. Not us, not anyone else.",
            )
      }
      footer={
        <>
          <Button title={t("Create my recovery phrase")} size="lg" icon="key" onPress={onNext} />
          {children}
        </>
      }
    >
      <GatePoint
        icon="chatbubbles"
        title={t("End-to-end encrypted")}
        text={t("Messages, photos, videos, voice notes and files are sealed before they're sent.")}
      />
      <GatePoint
        icon="key"
        title={t("Your recovery phrase")}
        text={t("12 words that unlock your chats on a new phone. Only you ever see them.")}
      />
      <GatePoint
        icon="alert-circle"
        title={t("Keep it safe")}
        text={t("We can't see it or reset it. Without it, a new phone can't read your old messages.")}
      />
    </GateLayout>
  );
}

interface EarlierKeysProps {
  onOvertaken?: () => void;
  onBack: () => void;
}

/** Somebody else may have set the account up anew. Friends then see the keys again that they know. */
function EarlierKeys({ onOvertaken, onBack }: EarlierKeysProps) {
  const [keys, setKeys] = useState<Awaited<ReturnType<typeof earlierKeys>>>(null);
  const { running, error, attempt } = useAttempt<"turnOn">(failureMessage);
  useEffect(() => {
    earlierKeys().then(setKeys, () => {}); // then there are only new ones
  }, []);
  if (!keys) return null;
  return (
    <>
      <Button
        title={t("Use this phone's earlier keys")}
        variant="secondary"
        loading={running !== null}
        onPress={() =>
          attempt("turnOn", async () => {
            await turnOn(keys, onOvertaken);
            onBack();
          })
        }
      />
      {error && <GateError text={error} />}
    </>
  );
}

async function turnOn(keys: Parameters<typeof turnOnEncryption>[0], onOvertaken?: () => void) {
  try {
    await turnOnEncryption(keys);
  } catch (failure) {
    if (failure instanceof KeySetupError && failure.code === "overtaken") onOvertaken?.();
    throw failure;
  }
}

function ShowPhrase({ words, onNext }: { words: string[]; onNext: () => void }) {
  const [isShown, setShown] = useState(false);
  return (
    <GateLayout
      icon="key"
      title={t("Your recovery phrase")}
      subtitle={t(
        "Write these 12 words down in order and keep them somewhere safe. Anyone who has them can read your chats.",
      )}
      footer={<Button title={t("I wrote it down")} size="lg" disabled={!isShown} onPress={onNext} />}
    >
      <View>
        <WordGrid words={words} hidden={!isShown} />
        {!isShown && <Cover onPress={() => setShown(true)} />}
      </View>
      <GateTip
        icon="create-outline"
        text={t("Paper is best. Avoid screenshots and notes that sync to the cloud.")}
      />
    </GateLayout>
  );
}

function Cover({ onPress }: { onPress: () => void }) {
  const theme = useTheme();
  return (
    <PressableScale
      accessibilityRole="button"
      accessibilityLabel={t("Show the recovery phrase")}
      scaleTo={1}
      onPress={onPress}
      style={[styles.cover, { backgroundColor: theme.surface, borderColor: theme.border }]}
    >
      <Icon name="eye" size={28} color={theme.accent} />
      <ThemedText type="bodyStrong">{t("Tap to show")}</ThemedText>
      <ThemedText type="small" secondary style={styles.centered}>
        {t("Make sure no one can see your screen.")}
      </ThemedText>
    </PressableScale>
  );
}

interface ConfirmPhraseProps {
  draft: KeyDraft;
  onBack: () => void;
  onOvertaken?: () => void;
  onConfirmed: () => void;
}

function ConfirmPhrase({ draft, onBack, onOvertaken, onConfirmed }: ConfirmPhraseProps) {
  const quiz = usePhraseQuiz(draft.words);
  const { running, error, attempt } = useAttempt<"turnOn">(failureMessage);
  const isBusy = running !== null;

  const confirm = () =>
    attempt("turnOn", async () => {
      await turnOn(draft, onOvertaken);
      onConfirmed();
    });

  return (
    <GateLayout
      icon="checkmark-done"
      title={t("Check your phrase")}
      subtitle={t("From what you wrote down, tap the right word for each number.")}
      footer={
        <>
          <Button
            title={t("Turn on encryption")}
            size="lg"
            icon="lock-closed"
            disabled={!quiz.complete}
            loading={isBusy}
            onPress={confirm}
          />
          <Button title={t("Show the words again")} variant="ghost" disabled={isBusy} onPress={onBack} />
        </>
      }
    >
      <PhraseQuiz words={draft.words} state={quiz} disabled={isBusy} />
      {error && <GateError text={error} />}
    </GateLayout>
  );
}

function Protected({ onDone }: { onDone: () => void }) {
  return (
    <GateLayout
      icon="shield-checkmark"
      title={t("You're protected")}
      subtitle={t(
        "Your messages are end-to-end encrypted in every chat where everyone has this version of Tolvex.",
      )}
      footer={<Button title={t("Start chatting")} size="lg" onPress={onDone} />}
    >
      <GateTip
        icon="settings-outline"
        text={t("Need your recovery phrase again? It's in Settings, under Encryption.")}
      />
    </GateLayout>
  );
}

const styles = StyleSheet.create({
  cover: {
    ...StyleSheet.absoluteFill,
    alignItems: "center",
    borderRadius: Radius.md,
    borderWidth: StyleSheet.hairlineWidth,
    gap: Spacing.one,
    justifyContent: "center",
    padding: Spacing.four,
  },
  centered: { textAlign: "center" },
});
