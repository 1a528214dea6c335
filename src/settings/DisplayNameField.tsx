import { useEffect, useEffectEvent, useState } from "react";
import { StyleSheet, View } from "react-native";
import { useAuthStore } from "../auth/authStore";
import { updateMe } from "../auth/updateMe";
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import { LIMITS } from "../model/limits";
import { appState } from "../platform/appState";
import { keyboard } from "../platform/keyboard";
import { tell } from "../ui/ask";
import { ThemedText } from "../ui/Text";
import { TextField } from "../ui/TextField";
import { Spacing } from "../ui/theme";
import { toast } from "../ui/toast";

/** Saves when it is left, also together with the app. */
export function DisplayNameField() {
  const stored = useAuthStore(({ me }) => me?.displayName ?? "");
  // Null while nothing is typed: the field then follows the stored name, which may change elsewhere.
  const [typed, setTyped] = useState<string | null>(null);
  const [saving, setSaving] = useState<string | null>(null);

  const saveName = async () => {
    const name = typed?.trim();
    if (name === undefined || name === saving) return;
    if (!name || (name === stored && !saving)) {
      setTyped(null);
      return;
    }
    setSaving(name);
    try {
      await updateMe({ displayName: name });
      // What was typed meanwhile stays for the next time the field is left.
      setTyped((now) => (now?.trim() === name ? null : now));
      toast(t("Name saved"), "success");
    } catch (error) {
      void tell(t("Could not save"), errorMessage(error));
    } finally {
      setSaving((now) => (now === name ? null : now));
    }
  };

  // Android's back gesture puts the keyboard away and leaves the field as it is; the app may be closed from there.
  const save = useEffectEvent(saveName);
  useEffect(() => {
    const stopWatching = [
      keyboard.onChange(({ covered }) => {
        if (covered === 0) void save();
      }),
      appState.onChange((phase) => {
        if (phase !== "active") void save();
      }),
    ];
    return () => {
      for (const stop of stopWatching) stop();
    };
  }, []);

  return (
    <View style={styles.field}>
      <TextField
        label={t("Display name")}
        icon="person-outline"
        value={typed ?? stored}
        onChangeText={setTyped}
        onBlur={saveName}
        maxLength={LIMITS.MAX_DISPLAY_NAME_CHARS}
        autoComplete="name"
        returnKeyType="done"
      />
      {saving !== null && (
        <ThemedText type="small" secondary>
          {t("Saving…")}
        </ThemedText>
      )}
    </View>
  );
}

const styles = StyleSheet.create({ field: { gap: Spacing.one } });
