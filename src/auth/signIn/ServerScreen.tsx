/*
 * Lets a person point the app at another server or return to the build's default. Both ways run
 * through one useAttempt, wait for changeServer and then leave the page. A failure keeps the page
 * open and is shown at the address field.
 */
import { router } from "expo-router";
import { useState } from "react";
import { t } from "../../foundation/i18n";
import { apiUrl, DEFAULT_API_URL, normalizeApiUrl } from "../../foundation/serverAddress";
import { Button } from "../../ui/Button";
import { SENDS } from "../../ui/FormParts";
import { Screen } from "../../ui/Screen";
import { ThemedText } from "../../ui/Text";
import { TextField } from "../../ui/TextField";
import { useAttempt } from "../../ui/useAttempt";
import { useInFront } from "../../ui/useInFront";
import { changeServer } from "./changeServer";

/** For people whose friends run a server of their own. */
export function ServerScreen() {
  // The function itself is passed, so React calls it once and the field starts with the address in
  // use.
  const [typed, setTyped] = useState(apiUrl);
  const { running, error, attempt, forgetError } = useAttempt<"typed" | "default">();
  const isInFront = useInFront();
  // The change takes a while, and the person may have left by then. Without the check, back would
  // close whichever page is in front.
  const goBack = () => isInFront() && router.back();

  const keepTyped = () =>
    attempt("typed", async () => {
      // An address that can't be normalized stops here, before changeServer is called.
      const address = normalizeApiUrl(typed);
      if (!address) throw new Error(t("Enter a full address such as ") + DEFAULT_API_URL);
      await changeServer(address);
      goBack();
    });

  const keepDefault = () =>
    attempt("default", async () => {
      // Once the field holds the default, the button for it disappears. If the change then fails,
      // the field still shows the default, ready to be sent with the main button.
      setTyped(DEFAULT_API_URL);
      await changeServer(null);
      goBack();
    });

  return (
    <Screen scroll header>
      <ThemedText secondary>
        {t("The address your friend group's server runs at. The build default is {DEFAULT_API_URL}.", {
          DEFAULT_API_URL,
        })}
      </ThemedText>
      <TextField
        label={t("Server address")}
        icon="globe-outline"
        value={typed}
        onChangeText={(text) => {
          setTyped(text);
          forgetError();
        }}
        error={error}
        placeholder={DEFAULT_API_URL}
        autoCapitalize="none"
        autoCorrect={false}
        autoComplete="url"
        textContentType="URL"
        keyboardType="url"
        {...SENDS}
        onSubmitEditing={keepTyped}
      />
      <Button
        title={t("Check and use this server")}
        size="lg"
        icon="checkmark-circle-outline"
        loading={running !== null}
        onPress={keepTyped}
      />
      {typed !== DEFAULT_API_URL && (
        <Button
          title={t("Use the build default")}
          variant="ghost"
          disabled={running !== null}
          onPress={keepDefault}
        />
      )}
    </Screen>
  );
}
