/*
 * Signs a person in by password or by passkey. Both ways run through one useAttempt, so they share
 * a single error line, and the name of the running attempt decides which button spins and which is
 * disabled. The passkey button appears only after usePasskeyOffer has heard from the device and
 * then from the server. Success leads to no navigation here; the screen just awaits the store's
 * action.
 */
import { type ComponentRef, useEffect, useRef, useState } from "react";
import type { TextInput } from "react-native";
import { api } from "../../foundation/endpoints";
import { msg, t } from "../../foundation/i18n";
import { Button } from "../../ui/Button";
import { CURRENT_PASSWORD, FormError, FormHead, GOES_ON, SENDS } from "../../ui/FormParts";
import { Screen } from "../../ui/Screen";
import { ThemedText } from "../../ui/Text";
import { TextField } from "../../ui/TextField";
import { useAttempt } from "../../ui/useAttempt";
import { useAuthStore } from "../authStore";
import { devicePasskeys } from "../passkeys/passkeys";

export function LoginScreen() {
  const [username, setUsername] = useState("");
  const [password, setPassword] = useState("");
  // Lets the keyboard's submit key on the username move the cursor on to the password.
  const passwordField = useRef<ComponentRef<typeof TextInput>>(null);
  const { running, error, attempt, forgetError } = useAttempt<"password" | "passkey">();
  const offersPasskeys = usePasskeyOffer();
  // Read once through getState, not subscribed to, so changes in the store don't render this form
  // again.
  const { login, loginWithPasskey } = useAuthStore.getState();

  const signIn = () =>
    attempt("password", async () => {
      // Only the username is trimmed: " alice " is sent as "alice", while spaces in a password
      // count. A name of nothing but spaces becomes empty and is turned down before any request.
      const name = username.trim();
      if (!name || !password) throw new Error(msg("Enter your username and password"));
      await login({ username: name, password });
    });

  // Builds the change handler for either field. Typing also clears the last error, which speaks of
  // the text as it was.
  const typeInto = (setText: (text: string) => void) => (text: string) => {
    setText(text);
    forgetError();
  };

  return (
    <Screen scroll header>
      <FormHead title={t("Welcome back")} text={t("Sign in with the username you registered with.")} />
      <TextField
        label={t("Username")}
        icon="at-outline"
        value={username}
        onChangeText={typeInto(setUsername)}
        autoCapitalize="none"
        autoCorrect={false}
        autoComplete="username"
        textContentType="username"
        {...GOES_ON}
        onSubmitEditing={() => passwordField.current?.focus()}
      />
      <TextField
        ref={passwordField}
        label={t("Password")}
        {...CURRENT_PASSWORD}
        value={password}
        onChangeText={typeInto(setPassword)}
        {...SENDS}
        onSubmitEditing={signIn}
      />
      <FormError text={error} />
      <Button
        title={t("Sign in")}
        size="lg"
        icon="log-in-outline"
        loading={running === "password"}
        disabled={running === "passkey"}
        onPress={signIn}
      />
      {offersPasskeys && (
        <Button
          title={t("Sign in with a passkey")}
          variant="secondary"
          size="lg"
          icon="finger-print-outline"
          loading={running === "passkey"}
          disabled={running === "password"}
          onPress={() => attempt("passkey", loginWithPasskey)}
        />
      )}
      <ThemedText type="small" secondary>
        {t("Forgot your password? The server admin can reset it from the command line.")}
      </ThemedText>
    </Screen>
  );
}

/** Whether both this device and the service know passkeys. */
function usePasskeyOffer(): boolean {
  // Starts as false, so the button joins the page late and never has to be taken away again.
  const [isOffered, setOffered] = useState(false);
  useEffect(() => {
    if (!devicePasskeys()) return;
    // A missing answer or a missing flag counts as no, because only a literal true passes the
    // comparison.
    api.health().then(
      (health) => setOffered(health?.passkeys === true),
      () => {}, // the password remains
    );
  }, []);
  return isOffered;
}
