/*
 * Adds a passkey in a fixed order: the password obtains options from the service, the device's
 * prompt makes a credential from them, and the service receives that credential. Success closes
 * the form before the parent is told to reload, while an error on the way to the passkey leaves
 * form and password in place for another try.
 */
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import Animated, { FadeIn } from "react-native-reanimated";
import { api } from "../../foundation/endpoints";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { ourAnswer } from "../../foundation/ourAnswer";
import { Button } from "../../ui/Button";
import { CURRENT_PASSWORD, SENDS } from "../../ui/FormParts";
import { ThemedText } from "../../ui/Text";
import { TextField } from "../../ui/TextField";
import { Spacing } from "../../ui/theme";
import { toast } from "../../ui/toast";
import { useAttempt } from "../../ui/useAttempt";
import { getDeviceInfo } from "../deviceInfo";
import { makePasskey } from "./passkeys";

interface AddPasskeyProps {
  /**
   * Heeded by the opening button alone; a form that is already open stays usable.
   */
  isReady: boolean;
  /**
   * Awaited within the attempt and its try, so a rejection here ends in a toast too.
   */
  onAdded: () => Promise<void>;
}

/** A button that opens into a form for the password. */
export function AddPasskey({ isReady, onAdded }: AddPasskeyProps) {
  const [isOpen, setOpen] = useState(false);
  const [password, setPassword] = useState("");
  const { running, attempt } = useAttempt<"add">();

  // Shared by Cancel and success. The password is emptied along with the form, or it would be
  // there again at the next opening.
  const close = () => {
    setOpen(false);
    setPassword("");
  };

  const add = async () => {
    // The keyboard's submit key calls this as well, and the disabled Continue button does not stop
    // that.
    if (!password) return;
    await attempt("add", async () => {
      try {
        // Backing out of the prompt is no error: no toast appears, and the form stays open.
        if (!(await addPasskey(password))) return;
        close();
        toast(t("Passkey added. Next time, sign in with it."), "success");
        await onAdded();
      } catch (error) {
        toast(errorMessage(error), "error");
      }
    });
  };

  // Has to stay below the hooks, which React needs to run in the same order at each render.
  if (!isOpen) {
    return <Button title={t("Add a passkey")} icon="add" disabled={!isReady} onPress={() => setOpen(true)} />;
  }
  return (
    <Animated.View entering={FadeIn.duration(200)} style={styles.form}>
      <TextField
        autoFocus
        label={t("Your password")}
        {...CURRENT_PASSWORD}
        value={password}
        onChangeText={setPassword}
        {...SENDS}
        onSubmitEditing={add}
      />
      <ThemedText type="small" secondary>
        {t("Your password first, so nobody holding your unlocked phone can add one.")}
      </ThemedText>
      <View style={styles.buttons}>
        <Button title={t("Cancel")} variant="ghost" onPress={close} style={styles.button} />
        <Button
          title={t("Continue")}
          loading={running !== null}
          disabled={!password}
          onPress={add}
          style={styles.button}
        />
      </View>
    </Animated.View>
  );
}

/** False when the user backed out of the device's prompt. */
async function addPasskey(password: string): Promise<boolean> {
  // The challengeId goes back with the credential, so that the service can match it to the options
  // it was made from.
  const { challengeId, options } = ourAnswer(await api.passkeys.addOptions(password), "options");
  const credential = await makePasskey(options);
  if (!credential) return false;
  await api.passkeys.add({ challengeId, name: getDeviceInfo().name, credential });
  return true;
}

const styles = StyleSheet.create({
  form: { gap: Spacing.two },
  buttons: { flexDirection: "row", gap: Spacing.two },
  button: { flex: 1 },
});
