/*
 * Explains the encryption to the person and gives access to the recovery phrase. Most of the
 * screen is fixed text laid out as facts; the state is all in PhraseCard, which swaps between an
 * explanation with two buttons and the words themselves. The words are fetched only after the
 * owner has been confirmed, and they are cleared by the Hide button or as soon as the app stops
 * being active.
 */
import { router } from "expo-router";
import { useEffect, useState } from "react";
import { StyleSheet, View } from "react-native";
import { recoveryWords } from "../auth/keys/keySetup";
import { WordGrid } from "../auth/keys/WordGrid";
import { useE2eeStore } from "../crypto/e2eeStore";
import { t } from "../foundation/i18n";
import { confirmOwner } from "../locks/confirmOwner";
import { appState } from "../platform/appState";
import { Button } from "../ui/Button";
import type { Color } from "../ui/colors";
import { Card } from "../ui/controls/Card";
import { Labelled } from "../ui/controls/Section";
import { GateMark } from "../ui/GateMark";
import { Icon, type IconName } from "../ui/Icon";
import { Screen } from "../ui/Screen";
import { ThemedText } from "../ui/Text";
import { Fonts, Spacing, useTheme } from "../ui/theme";

/** What is sealed and what the service still sees, and the recovery phrase for its owner. */
export function EncryptionScreen() {
  const theme = useTheme();
  // The texts below are promises to the person about what is sealed and what the server sees. When
  // a feature changes sides, its mention has to move from one fact to the other.
  return (
    <Screen header scroll>
      <View style={styles.head}>
        <GateMark icon="shield-checkmark" />
        <ThemedText type="title" accessibilityRole="header" style={styles.title}>
          {t("End-to-end encrypted")}
        </ThemedText>
        <ThemedText secondary style={styles.subtitle}>
          {t(
            "What you send is sealed on your phone before it leaves. Only the people in the chat can open it. Not Tolvex, not anyone else.",
          )}
        </ThemedText>
      </View>
      <Labelled label={t("RECOVERY PHRASE")}>
        <PhraseCard />
      </Labelled>
      <Labelled label={t("WHAT'S PROTECTED")}>
        <Card style={styles.card}>
          <Fact
            icon="lock-closed"
            tint={theme.success}
            title={t("Sealed end to end")}
            text={t(
              "Messages and their edits, reactions, photos, videos (view once too), voice notes, files, shared places, polls and their votes, meetup answers, scheduled messages, calls, live locations and Moments.",
            )}
          />
          <Fact
            icon="server"
            tint={theme.textSecondary}
            title={t("What the server still sees")}
            text={t(
              "Who is in each chat and when messages are sent, plans and expenses, who viewed a Moment and the emoji they reacted with, and your profile. In a chat with someone on an older version, also reactions, live location and calls. It needs these to run those features.",
            )}
          />
        </Card>
      </Labelled>
      <Labelled label={t("SECURITY CODES")}>
        <Card>
          <Fact
            icon="finger-print"
            tint={theme.accent}
            title={t("Check who you're talking to")}
            text={t(
              "Everyone you talk to has a security code with you. Open their profile and tap Security code, then scan the QR code on their phone in person, or compare the numbers on a call. If it matches, no one is in between.",
            )}
          />
        </Card>
      </Labelled>
    </Screen>
  );
}

function PhraseCard() {
  // Secondary buttons in this card get the raised surface as their background in both of its
  // forms.
  const { surfaceRaised } = useTheme();
  // Stands for the status of the keys on this phone. Until it is "ready", both buttons are
  // disabled, so neither the words nor the check can be reached from here.
  const isReady = useE2eeStore(({ status }) => status === "ready");
  // Null means hidden, and is the only switch between the two forms of the card. The words live in
  // this state alone, so leaving the screen drops them and coming back starts hidden.
  const [words, setWords] = useState<string[] | null>(null);

  // Whoever picks the phone up next must not find the words there.
  useEffect(
    () =>
      appState.onChange((phase) => {
        // Tests for anything but "active", so a phase in between hides the words too, not just the
        // background. What onChange returns is returned by the effect as its cleanup, and the
        // empty dependency list keeps one subscription for the life of the card.
        if (phase !== "active") setWords(null);
      }),
    [],
  );

  const show = async () => {
    // The words are read after the confirmation, not before, so a refusal leaves nothing in state.
    // Should the prompt itself make the app inactive, the clearing above does no harm, since the
    // words are set only when the prompt has been answered.
    if (await confirmOwner(t("Show your recovery phrase"))) setWords(recoveryWords());
  };

  // Hide simply sets null again, so showing the words another time asks for the owner once more.
  if (words) {
    return (
      <Card style={styles.card}>
        <WordGrid words={words} />
        <ThemedText type="small" secondary>
          {t("Keep these 12 words somewhere safe. Anyone who has them can read your chats.")}
        </ThemedText>
        <Button
          title={t("Hide")}
          variant="secondary"
          icon="eye-off"
          onPress={() => setWords(null)}
          style={[styles.button, { backgroundColor: surfaceRaised }]}
        />
      </Card>
    );
  }
  // Checking the phrase opens a screen of its own and doesn't ask for the owner here, as this card
  // reveals no words for it.
  return (
    <Card style={styles.card}>
      <ThemedText type="small" secondary>
        {t("The 12 words that unlock your chats on a new phone. We can't see them or reset them.")}
      </ThemedText>
      <Button
        title={t("Show recovery phrase")}
        icon="key"
        disabled={!isReady}
        onPress={show}
        style={styles.button}
      />
      <Button
        title={t("Check your recovery phrase")}
        variant="secondary"
        icon="checkmark-done"
        disabled={!isReady}
        onPress={() => router.navigate("/phrase-check")}
        style={[styles.button, { backgroundColor: surfaceRaised }]}
      />
    </Card>
  );
}

interface FactProps {
  icon: IconName;
  tint: Color;
  title: string;
  text: string;
}

/**
 * The text column takes the width left beside the icon, so long texts wrap there instead of
 * running past the edge of the card.
 */
function Fact({ icon, tint, title, text }: FactProps) {
  return (
    <View style={styles.fact}>
      <Icon name={icon} size={22} color={tint} />
      <View style={styles.words}>
        <ThemedText style={styles.factTitle}>{title}</ThemedText>
        <ThemedText secondary style={styles.factText}>
          {text}
        </ThemedText>
      </View>
    </View>
  );
}

/**
 * Font sizes given here are applied on top of the type that ThemedText is asked for, as with the
 * title.
 */
const styles = StyleSheet.create({
  head: { alignItems: "center", gap: Spacing.two },
  title: { fontSize: 22, textAlign: "center" },
  subtitle: { fontSize: 15, textAlign: "center" },
  card: { gap: Spacing.three },
  // The words stay whole in large letters.
  button: { paddingHorizontal: Spacing.two },
  fact: { flexDirection: "row", gap: Spacing.three },
  words: { flex: 1, gap: Spacing.half },
  factTitle: { fontFamily: Fonts.semibold, fontSize: 15, lineHeight: 21 },
  factText: { fontSize: 14, lineHeight: 20 },
});
