import { getStringAsync } from "expo-clipboard";
import { type ComponentRef, type Ref, useEffect, useEffectEvent, useRef, useState } from "react";
import { Keyboard, StyleSheet, TextInput, View } from "react-native";
import { useE2eeStore } from "../../crypto/e2eeStore";
import { normalizePhrase, PHRASE_WORDS } from "../../crypto/recovery";
import { t } from "../../foundation/i18n";
import { useScreenCaptureBlock } from "../../locks/capture";
import { confirm } from "../../ui/ask";
import { Button } from "../../ui/Button";
import { GateError, GateLayout, GateTip } from "../../ui/GateLayout";
import { PressableScale } from "../../ui/PressableScale";
import { ThemedText } from "../../ui/Text";
import { Fonts, Radius, Spacing, useTheme } from "../../ui/theme";
import { useAttempt } from "../../ui/useAttempt";
import { restoreEncryption } from "./keySetup";
import { completeWord, type PhraseEntry, readPhrase, withoutNumbers } from "./phraseEntry";
import { wereKeysOvertaken } from "./publishedKeys";
import { restoreMessage } from "./restoreMessage";
import { SignOut } from "./SignOut";

interface EnterPhraseProps {
  onRestored: () => void;
  onOtherPhone: () => void;
  onStartOver: () => void;
}

export function EnterPhrase({ onRestored, onOtherPhone, onStartOver }: EnterPhraseProps) {
  const field = useRef<ComponentRef<typeof TextInput>>(null);
  const [input, setInput] = useState("");
  const { running, error, attempt, forgetError } = useAttempt<"unlock">(restoreMessage);
  const isBusy = running !== null;
  const entry = readPhrase(input);
  const problem = error ?? entry.hint;
  const isReady = useE2eeStore((store) => store.status === "ready");
  const leave = useEffectEvent(onRestored);
  // The keys that this phone had before can hold again.
  useEffect(() => {
    if (isReady && !isBusy) leave();
  }, [isReady, isBusy]);
  useScreenCaptureBlock(); // the typed words would also stay in the phone's picture of its recent apps

  const change = (text: string) => {
    setInput(withoutNumbers(text));
    forgetError();
  };
  const pick = (word: string) => {
    change(completeWord(input, word));
    field.current?.focus(); // in a browser the chip has it now
  };
  const paste = async () => {
    const text = normalizePhrase(await getStringAsync().catch(() => ""));
    if (text) change(`${text} `);
  };
  const unlock = () => {
    Keyboard.dismiss();
    return attempt("unlock", async () => {
      await restoreEncryption(input);
      onRestored();
    });
  };

  return (
    <GateLayout
      icon="key"
      title={t("Unlock your chats")}
      subtitle={t("Enter the 12-word recovery phrase you wrote down when you set up Tolvex.")}
      footer={
        <>
          <Button
            title={t("Unlock")}
            size="lg"
            icon="lock-open"
            disabled={!entry.isValid}
            loading={isBusy}
            onPress={unlock}
          />
          <Button
            title={t("Unlock from my other phone")}
            variant="secondary"
            icon="phone-portrait-outline"
            disabled={isBusy}
            onPress={onOtherPhone}
          />
          <Button
            title={t("I don't have my recovery phrase")}
            variant="ghost"
            disabled={isBusy}
            onPress={async () => {
              if (await confirmStartOver()) onStartOver();
            }}
          />
          <SignOut />
        </>
      }
    >
      {wereKeysOvertaken() && (
        <GateTip
          icon="alert-circle-outline"
          text={t("This account has new keys; enter the recovery phrase")}
        />
      )}
      <PhraseField
        ref={field}
        value={input}
        entry={entry}
        isEditable={!isBusy}
        onChange={change}
        onPaste={paste}
        onEnter={() => entry.isValid && unlock()}
      />
      {entry.suggestions.length > 0 && <Suggestions words={entry.suggestions} onPick={pick} />}
      {problem && <GateError text={problem} />}
    </GateLayout>
  );
}

function confirmStartOver() {
  return confirm({
    title: t("Start over?"),
    message: t(
      "If Tolvex is still on another phone of yours, unlock from that phone instead. Starting over gives you new keys and a new recovery phrase: messages sent before now can't be read on this phone, and people you talk to will see that your security code changed.",
    ),
    action: t("Start over"),
    destructive: true,
  });
}

interface PhraseFieldProps {
  ref: Ref<ComponentRef<typeof TextInput>>;
  value: string;
  entry: PhraseEntry;
  isEditable: boolean;
  onChange: (text: string) => void;
  onPaste: () => void;
  onEnter: () => void;
}

function PhraseField({ ref, value, entry, isEditable, onChange, onPaste, onEnter }: PhraseFieldProps) {
  const theme = useTheme();
  const [isFocused, setFocused] = useState(false);
  const count = t("{value} of {PHRASE_WORDS} words", {
    value: Math.min(entry.wordCount, PHRASE_WORDS),
    PHRASE_WORDS,
  });
  return (
    <View
      style={[
        styles.frame,
        { backgroundColor: theme.surface, borderColor: isFocused ? theme.accent : theme.border },
      ]}
    >
      <TextInput
        ref={ref}
        multiline
        accessibilityLabel={t("Recovery phrase")}
        placeholder={t("first second third …")}
        placeholderTextColor={theme.textTertiary}
        // Nothing of the phrase may be learnt by a keyboard or kept by a password manager.
        autoCapitalize="none"
        autoComplete="off"
        autoCorrect={false}
        importantForAutofill="no"
        keyboardType="visible-password"
        spellCheck={false}
        textContentType="none"
        returnKeyType="done"
        blurOnSubmit
        editable={isEditable}
        value={value}
        onChangeText={onChange}
        onSubmitEditing={onEnter}
        onFocus={() => setFocused(true)}
        onBlur={() => setFocused(false)}
        style={[styles.input, { color: theme.text }]}
      />
      <View style={styles.bar}>
        <ThemedText type="small" tertiary={!entry.isValid} style={entry.isValid && { color: theme.success }}>
          {entry.isValid ? `✓ ${count}` : count}
        </ThemedText>
        <PressableScale
          accessibilityRole="button"
          accessibilityLabel={t("Paste the recovery phrase")}
          hitSlop={8}
          disabled={!isEditable}
          onPress={onPaste}
        >
          <ThemedText style={[styles.paste, { color: theme.accent }]}>{t("Paste")}</ThemedText>
        </PressableScale>
      </View>
    </View>
  );
}

function Suggestions({ words, onPick }: { words: string[]; onPick: (word: string) => void }) {
  const theme = useTheme();
  return (
    <View style={styles.chips}>
      {words.map((word) => (
        <PressableScale
          key={word}
          accessibilityRole="button"
          accessibilityLabel={t("Use {word}", { word })}
          scaleTo={0.95}
          onPress={() => onPick(word)}
          style={[styles.chip, { backgroundColor: theme.accentSoft }]}
        >
          <ThemedText style={[styles.chipWord, { color: theme.accent }]}>{word}</ThemedText>
        </PressableScale>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { borderRadius: Radius.md, borderWidth: 1.5, gap: Spacing.two, padding: Spacing.three - 2 },
  input: {
    fontFamily: Fonts.regular,
    fontSize: 17,
    lineHeight: 26,
    minHeight: 4 * 26,
    padding: 0,
    textAlignVertical: "top",
  },
  bar: { alignItems: "center", flexDirection: "row", justifyContent: "space-between" },
  paste: { fontFamily: Fonts.semibold, fontSize: 15 },
  chips: { flexDirection: "row", flexWrap: "wrap", gap: Spacing.two },
  chip: { borderRadius: Radius.pill, paddingHorizontal: Spacing.three, paddingVertical: Spacing.two },
  chipWord: { fontFamily: Fonts.medium, fontSize: 15 },
});
