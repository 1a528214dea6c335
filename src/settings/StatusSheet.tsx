/*
 * Lets the user write a status from an emoji and a short text, choose when it ends, and save or
 * clear it. The sheet reads the stored status from the auth store and passes it to the form, which
 * fills its fields from it and sends the result through updateMe. The chosen duration is held by
 * the sheet and the draft by the form, since the form is replaced whenever the stored status
 * changes. A successful save forgets the draft, shows a toast and closes the sheet, in that order;
 * a failed one leaves the sheet open with the draft in it.
 */
import { useState } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { useAuthStore } from "../auth/authStore";
import { updateMe } from "../auth/updateMe";
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import type { UserStatus } from "../model/account";
import { LIMITS } from "../model/limits";
import { STATUS_DURATIONS, STATUS_PRESETS, type StatusDuration, statusExpiry } from "../people/status";
import { tell } from "../ui/ask";
import { Button } from "../ui/Button";
import { choiceProps } from "../ui/choice";
import { nextEmoji } from "../ui/emoji/emojiField";
import { PressableScale } from "../ui/PressableScale";
import { BottomSheet, SheetScroll } from "../ui/Sheet";
import { ThemedText } from "../ui/Text";
import { TextField } from "../ui/TextField";
import { Fonts, Radius, Spacing, useTheme } from "../ui/theme";
import { toast } from "../ui/toast";
import { useAttempt } from "../ui/useAttempt";
import { useKeptForm } from "../ui/useKeptForm";

interface StatusSheetProps {
  visible: boolean;
  onClose: () => void;
}

/** Sets or clears what others see beside the user's name. */
export function StatusSheet({ visible, onClose }: StatusSheetProps) {
  // Without a user or a status this is null, never undefined. The form's key is the JSON text of
  // this value, so a fresh object with the same content keeps the form mounted, while a change in
  // any field mounts a new one.
  const status = useAuthStore(({ me }) => me?.status ?? null);
  // Kept here and not in StatusForm, where a new key would throw the choice away and put it back
  // to "today".
  const [duration, setDuration] = useState<StatusDuration>("today");
  return (
    <BottomSheet ownScroll visible={visible} title={t("Your status")} onClose={onClose}>
      <SheetScroll>
        <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.content}>
          <StatusForm
            // Another device may change it meanwhile.
            key={JSON.stringify(status)}
            status={status}
            duration={duration}
            onDuration={setDuration}
            onSaved={onClose}
          />
        </ScrollView>
      </SheetScroll>
    </BottomSheet>
  );
}

interface StatusFormProps {
  /**
   * Null when no status is set: the fields then start empty and the button that clears is left
   * out.
   */
  status: UserStatus | null;
  duration: StatusDuration;
  onDuration: (duration: StatusDuration) => void;
  onSaved: () => void;
}

/**
 * Both buttons end in save: one passes the trimmed draft, the other null.
 */
function StatusForm({ status, duration, onDuration, onSaved }: StatusFormProps) {
  // The inputs need strings, so a missing emoji or text becomes "" here. On the way out an empty
  // emoji turns into null again.
  const [{ emoji, text }, setForm, forgetForm] = useKeptForm(
    "status",
    "",
    { emoji: status?.emoji ?? "", text: status?.text ?? "" },
    { corrects: true },
  );
  // Setting and clearing share the one "save" attempt, so either of them makes the form busy and
  // holds back both buttons.
  const { running, attempt } = useAttempt<"save">();
  const isBusy = running !== null;

  // Null clears the status, an object sets it. The type leaves out the expiry, which is added here
  // from the chosen duration.
  const save = (next: Pick<UserStatus, "emoji" | "text"> | null) =>
    attempt("save", async () => {
      // Worked out at the moment of saving, so time spent with the sheet open doesn't count
      // against the duration. A null end stays null and means that the status has no expiry.
      const endsAt = statusExpiry(duration);
      const expiresAt = endsAt === null ? null : new Date(endsAt).toISOString();
      try {
        // With null for next, the && passes the null on, and the expiry computed above goes
        // unused.
        await updateMe({ status: next && { ...next, expiresAt } });
        // Reached only once the update went through. Forgetting the draft any earlier would lose
        // what was typed when the request fails.
        forgetForm();
        toast(next ? t("Status set") : t("Status cleared"), "success");
        onSaved();
      } catch (error) {
        // Not awaited, so the attempt ends while the message is still open and the user can try
        // again after reading it.
        void tell(t("Could not save the status"), errorMessage(error));
      }
    });
  // An emoji field with just a space and the text " Lunch " give { emoji: null, text: "Lunch" }.
  // When both come out empty the save button is disabled, so an empty status is never sent from
  // there.
  const given = { emoji: emoji.trim() || null, text: text.trim() };
  return (
    <>
      <View style={styles.fields}>
        <View style={styles.emoji}>
          <TextField
            accessibilityLabel={t("Status emoji")}
            placeholder="🙂"
            value={emoji}
            onChangeText={(typed) => setForm({ emoji: nextEmoji(emoji, typed), text })}
            style={styles.centered}
          />
        </View>
        <View style={styles.text}>
          <TextField
            accessibilityLabel={t("Status text")}
            placeholder={t("What are you up to?")}
            value={text}
            onChangeText={(typed) => setForm({ emoji, text: typed })}
            maxLength={LIMITS.MAX_STATUS_TEXT_CHARS}
          />
        </View>
      </View>
      <View style={styles.chips}>
        {STATUS_PRESETS.map((preset) => (
          <Chip
            key={preset.emoji}
            label={`${preset.emoji} ${t(preset.text)}`}
            isChosen={t(preset.text) === text}
            onPress={() => setForm({ emoji: preset.emoji, text: t(preset.text) })}
          />
        ))}
      </View>
      <ThemedText type="caption" secondary accessibilityRole="header">
        {t("CLEAR AFTER")}
      </ThemedText>
      <View style={styles.chips}>
        {STATUS_DURATIONS.map(({ key, label }) => (
          <Chip key={key} label={t(label)} isChosen={key === duration} onPress={() => onDuration(key)} />
        ))}
      </View>
      <Button
        title={t("Save status")}
        icon="checkmark"
        loading={isBusy}
        disabled={!given.emoji && !given.text}
        onPress={() => save(given)}
      />
      {status && (
        <Button title={t("Clear status")} variant="ghost" disabled={isBusy} onPress={() => save(null)} />
      )}
    </>
  );
}

interface ChipProps {
  label: string;
  /**
   * For a preset this compares its translated text with the draft, letter for letter: changing one
   * letter takes the highlight away, while another emoji doesn't.
   */
  isChosen: boolean;
  /**
   * A preset replaces both the emoji and the text of the draft; a duration leaves the draft alone.
   */
  onPress: () => void;
}

/**
 * Serves the presets and the durations alike. The same flag sets the accessibility props and the
 * colours, so what is spoken and what is seen agree.
 */
function Chip({ label, isChosen, onPress }: ChipProps) {
  const theme = useTheme();
  return (
    <PressableScale
      {...choiceProps(isChosen)}
      haptic="selection"
      hitSlop={{ top: 4, bottom: 4 }}
      onPress={onPress}
      style={[styles.chip, { backgroundColor: isChosen ? theme.accentSoft : theme.surface }]}
    >
      <ThemedText style={[styles.label, isChosen && { color: theme.accent }]}>{label}</ThemedText>
    </PressableScale>
  );
}

/**
 * A chip is at least 36 high, and its hit slop adds 4 above and 4 below, which makes 44 to touch.
 */
const styles = StyleSheet.create({
  content: {
    gap: Spacing.three,
    paddingBottom: Spacing.two,
    paddingHorizontal: Spacing.four,
    paddingTop: Spacing.one,
  },
  fields: { flexDirection: "row", gap: Spacing.two },
  emoji: { width: 72 },
  text: { flex: 1 },
  centered: { textAlign: "center" },
  chips: { flexDirection: "row", flexWrap: "wrap", gap: Spacing.two },
  chip: { borderRadius: Radius.pill, justifyContent: "center", minHeight: 36, paddingHorizontal: 14 },
  label: { fontFamily: Fonts.medium, fontSize: 14 },
});
