import { useState } from "react";
import { StyleSheet, View } from "react-native";
import { useAuthStore } from "../auth/authStore";
import { updateMe } from "../auth/updateMe";
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import { LIMITS } from "../model/limits";
import { tell } from "../ui/ask";
import { ThemedText } from "../ui/Text";
import { TextField } from "../ui/TextField";
import { Spacing } from "../ui/theme";
import { toast } from "../ui/toast";

/** Saves when it is left. */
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
