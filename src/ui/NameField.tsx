import { useEffect, useEffectEvent, useState } from "react";
import { StyleSheet, View } from "react-native";
import { t } from "../foundation/i18n";
import { appState } from "../platform/appState";
import { IconButton } from "./IconButton";
import { useAreScreensHidden } from "./layers";
import { ThemedText } from "./Text";
import { TextField, type TextFieldProps } from "./TextField";
import { Spacing, useTheme } from "./theme";
import { useAttempt } from "./useAttempt";
import { isAskedToLeave, useUnfinished } from "./useUnfinished";

interface NameFieldProps
  extends Pick<TextFieldProps, "label" | "icon" | "maxLength" | "autoComplete" | "editable"> {
  stored: string;
  /** Answers whether it was saved. */
  save: (name: string) => Promise<boolean>;
}

/** A tap on the way off the page takes the focus first. The question has come up by then. */
const TAP_MS = 500;

/**
 * A name that others read. Whoever turns to something else has finished it, and it is saved; whoever leaves the page
 * with the field still in use is asked.
 */
export function NameField({ stored, save, ...field }: NameFieldProps) {
  const theme = useTheme();
  // Null while nothing is typed: the field then follows the stored name, which may change elsewhere.
  const [typed, setTyped] = useState<string | null>(null);
  const name = typed?.trim();
  const isNew = Boolean(name) && name !== stored;
  const { running, attempt } = useAttempt<"save">();
  useUnfinished(isNew && !running, { question: t("Leave without saving?") });

  const finish = () =>
    attempt("save", async () => {
      // What is typed meanwhile stays.
      if (!name || !isNew || (await save(name))) setTyped((now) => (now === typed ? null : now));
    });
  const isHidden = useAreScreensHidden();
  const [hasLeft, setLeft] = useState(false);
  const finishLeft = useEffectEvent(() => {
    setLeft(false);
    // Other windows take the focus, too, and so do calls that ring and the question.
    if (appState.isLooking() && !isHidden && !isAskedToLeave()) void finish();
  });
  useEffect(() => {
    if (!hasLeft) return;
    const timer = setTimeout(() => finishLeft(), TAP_MS);
    return () => clearTimeout(timer);
  }, [hasLeft]);

  return (
    <View style={styles.field}>
      <TextField
        {...field}
        value={typed ?? stored}
        onChangeText={setTyped}
        onFocus={() => setLeft(false)}
        onBlur={() => setLeft(true)}
        onSubmitEditing={finish}
        returnKeyType="done"
        trailing={
          isNew &&
          !running && (
            <IconButton
              icon="checkmark"
              variant="plain"
              color={theme.accent}
              accessibilityLabel={t("Save")}
              onPress={() => void finish()}
            />
          )
        }
      />
      {running && (
        <ThemedText type="small" secondary>
          {t("Saving…")}
        </ThemedText>
      )}
    </View>
  );
}

const styles = StyleSheet.create({ field: { gap: Spacing.one } });
