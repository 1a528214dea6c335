import { useEffect, useEffectEvent, useState } from "react";
import { StyleSheet, View } from "react-native";
import { t } from "../foundation/i18n";
import { IconButton } from "./IconButton";
import { ThemedText } from "./Text";
import { TextField, type TextFieldProps } from "./TextField";
import { Spacing, useTheme } from "./theme";
import { useAttempt } from "./useAttempt";
import { useInFront } from "./useInFront";
import { useKeptForm } from "./useKeptForm";

interface NameFieldProps
  extends Pick<TextFieldProps, "label" | "icon" | "maxLength" | "autoComplete" | "editable"> {
  /** Whose name it is. */
  id: string;
  stored: string;
  /** Answers whether it was saved. */
  save: (name: string) => Promise<boolean>;
}

/** A tap on the way off the page takes the focus first, and is over by then. */
const TAP_MS = 500;

/**
 * A name that others read. Whoever turns to something else on the page has finished it, and it is saved; whoever leaves
 * the page finds it there again as it was typed.
 */
export function NameField({ id, stored, save, ...field }: NameFieldProps) {
  const theme = useTheme();
  // Null while nothing is typed: the field then follows the stored name, which may change elsewhere.
  const [typed, setTyped] = useKeptForm<string | null>("name", id, null);
  const name = typed?.trim();
  const isNew = Boolean(name) && name !== stored;
  const { running, attempt } = useAttempt<"save">();
  const isInFront = useInFront();

  const finish = () =>
    attempt("save", async () => {
      // What is typed meanwhile stays.
      if (!name || !isNew || (await save(name))) setTyped((now) => (now === typed ? null : now));
    });
  const [hasLeft, setLeft] = useState(false);
  const finishHere = useEffectEvent(() => {
    setLeft(false);
    if (isInFront()) void finish();
  });
  useEffect(() => {
    if (!hasLeft) return;
    const timer = setTimeout(() => finishHere(), TAP_MS);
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
