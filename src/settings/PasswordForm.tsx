/*
 * Form for changing the password, with a field for the current one and one for the new. Both the
 * keyboard's submit key and the button lead to `save`, which checks the input, calls
 * `changePassword` and closes the form on success. `running` is set during that call and drives
 * the button's loading look.
 */
import { type ComponentRef, useRef, useState } from "react";
import { StyleSheet, type TextInput, View } from "react-native";
import Animated, { FadeInUp, FadeOutUp } from "react-native-reanimated";
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import { LIMITS } from "../model/limits";
import { tell } from "../ui/ask";
import { Button } from "../ui/Button";
import { CURRENT_PASSWORD, GOES_ON, NEW_PASSWORD, SENDS } from "../ui/FormParts";
import { TextField } from "../ui/TextField";
import { Spacing } from "../ui/theme";
import { toast } from "../ui/toast";
import { useAttempt } from "../ui/useAttempt";
import { changePassword } from "./changePassword";

export function PasswordForm({ onClose }: { onClose: () => void }) {
  const [current, setCurrent] = useState("");
  const [next, setNext] = useState("");
  const { running, attempt } = useAttempt<"save">();
  // Lets the submit key of the first field move the focus to the second.
  const nextField = useRef<ComponentRef<typeof TextInput>>(null);

  const save = async () => {
    // The button is disabled while a field is empty, but the keyboard's submit key calls `save`
    // directly and needs this check.
    if (!current || !next) return;
    // `length` counts UTF-16 units, so a single emoji may count as two characters. A password
    // exactly at the minimum passes.
    if (next.length < LIMITS.MIN_PASSWORD_CHARS) {
      const { MIN_PASSWORD_CHARS } = LIMITS;
      void tell(
        t("Password too short"),
        t("Use at least {MIN_PASSWORD_CHARS} characters.", { MIN_PASSWORD_CHARS }),
      );
      return;
    }
    await attempt("save", async () => {
      try {
        const isNew = await changePassword(current, next);
        // Reached only if the change succeeded. After an error the form stays open with both
        // entries, ready for another try.
        onClose();
        // A false result is a success too: the toast then says that what was typed under "New
        // password" is the password now.
        const outcome = isNew
          ? t("Password updated · other devices signed out")
          : t("“New password” is your password now · other devices signed out");
        toast(outcome, "success");
      } catch (error) {
        void tell(t("Could not change password"), errorMessage(error));
      }
    });
  };

  return (
    <Animated.View entering={FadeInUp.duration(200)} exiting={FadeOutUp.duration(150)} style={styles.form}>
      <TextField
        autoFocus
        label={t("Current password")}
        {...CURRENT_PASSWORD}
        value={current}
        onChangeText={setCurrent}
        {...GOES_ON}
        onSubmitEditing={() => nextField.current?.focus()}
      />
      <TextField
        ref={nextField}
        label={t("New password")}
        icon="key-outline"
        value={next}
        onChangeText={setNext}
        {...NEW_PASSWORD}
        {...SENDS}
        onSubmitEditing={save}
      />
      <View style={styles.buttons}>
        <Button title={t("Cancel")} variant="ghost" onPress={onClose} style={styles.button} />
        <Button
          title={t("Update password")}
          loading={running !== null}
          disabled={!current || !next}
          onPress={save}
          style={styles.button}
        />
      </View>
    </Animated.View>
  );
}

/**
 * The buttons wrap onto a second line when their titles do not fit side by side.
 */
const styles = StyleSheet.create({
  form: { gap: Spacing.three, padding: Spacing.three },
  button: { paddingHorizontal: Spacing.three },
  buttons: { flexDirection: "row", flexWrap: "wrap", gap: Spacing.two, justifyContent: "flex-end" },
});
