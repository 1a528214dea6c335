/*
 * Collects the four fields of a new account, checks them on the device and then hands them to the
 * store's register. Faults that belong to a field are kept by field name and shown beside it,
 * while other failures reach the shared error line through useAttempt. The helper field wires each
 * input to its value, its fault and the next input, and the last one sends the form.
 */
import { useLocalSearchParams } from "expo-router";
import { type ComponentRef, useRef, useState } from "react";
import type { TextInput } from "react-native";
import { t } from "../../foundation/i18n";
import { inviteCodeFrom, normalizeInviteCode } from "../../model/inviteCode";
import { NEW_USERNAME } from "../../platform/autofill";
import { Button } from "../../ui/Button";
import { FormError, FormHead, GOES_ON, NEW_PASSWORD, SENDS } from "../../ui/FormParts";
import { Screen } from "../../ui/Screen";
import { TextField } from "../../ui/TextField";
import { useAttempt } from "../../ui/useAttempt";
import { useUnfinished } from "../../ui/useUnfinished";
import { useAuthStore } from "../authStore";
import type { Registration, RegistrationFaults } from "./registration";

type Field = ComponentRef<typeof TextInput>;

/** Also behind invite links, which carry their code after the "#". */
export function RegisterScreen() {
  // The code may come as the invite parameter or as the part after the "#". The parameter wins
  // whenever it is present, even if empty.
  const { invite, "#": fragment } = useLocalSearchParams<{ invite?: string; "#"?: string }>();
  // The function runs on the first render only, so a later change of the link's parameters doesn't
  // overwrite what has been typed.
  const [typed, setTyped] = useState<Registration>(() => ({
    inviteCode: inviteCodeFrom(invite ?? fragment),
    username: "",
    displayName: "",
    password: "",
  }));
  // A filled-in invite code alone doesn't count as unfinished, since it may have come with the
  // link and not from the person's hands.
  useUnfinished(typed.username !== "" || typed.displayName !== "");
  const [faults, setFaults] = useState<RegistrationFaults>({});
  const usernameField = useRef<Field>(null);
  const displayNameField = useRef<Field>(null);
  const passwordField = useRef<Field>(null);
  const { running, error, attempt, forgetError } = useAttempt<"register">();

  const send = () =>
    attempt("register", async () => {
      // Its rules weigh more than the page, which many wait for on a slow line.
      const { checkRegistration, faultFrom } = await import("./registration");
      const checked = checkRegistration(typed);
      // A passed check sets an empty object, which clears faults left from an earlier try.
      setFaults("faults" in checked ? checked.faults : {});
      // Returns instead of throwing, so that the fields show what is wrong and the shared error
      // line stays empty.
      if ("faults" in checked) return;
      try {
        await useAuthStore.getState().register(checked.registration);
      } catch (failure) {
        // A refusal by the server can also concern one field. If faultFrom finds none, the failure
        // is thrown on for useAttempt to report.
        const fault = faultFrom(failure);
        if (!fault) throw failure;
        setFaults(fault);
      }
    });

  const type = (name: keyof Registration, text: string) => {
    setTyped((before) => ({ ...before, [name]: text }));
    // Takes the edited field's fault out and keeps the rest: with faults on username and password,
    // typing a username leaves only the password's.
    setFaults(({ [name]: _mended, ...others }) => others);
    forgetError();
  };

  /** What every field of the form has in common. */
  const field = (name: keyof Registration, next?: { current: Field | null }) =>
    ({
      value: typed[name],
      error: faults[name],
      // Without a next field, the keyboard's submit key sends the form instead of moving the
      // focus.
      onChangeText: (text: string) => type(name, text),
      ...(next ? GOES_ON : SENDS),
      onSubmitEditing: next ? () => next.current?.focus() : send,
    }) as const;

  return (
    <Screen scroll header>
      <FormHead
        title={t("Join with an invite")}
        text={
          normalizeInviteCode(typed.inviteCode)
            ? t(
                "Your code is filled in. Pick a username (how friends find you) and a display name (what they see).",
              )
            : t(
                "Ask a friend on Tolvex for an invite code. Your username is how friends find you; your display name is what they see.",
              )
        }
      />
      <TextField
        {...field("inviteCode", usernameField)}
        label={t("Invite code")}
        icon="key-outline"
        placeholder={t("BV-XXXX-XXXX")}
        autoCapitalize="characters"
        autoCorrect={false}
        autoComplete="off"
      />
      <TextField
        {...field("username", displayNameField)}
        ref={usernameField}
        label={t("Username")}
        icon="at-outline"
        placeholder={t("alice")}
        autoCapitalize="none"
        autoCorrect={false}
        autoComplete={NEW_USERNAME}
        textContentType="username"
      />
      <TextField
        {...field("displayName", passwordField)}
        ref={displayNameField}
        label={t("Display name")}
        icon="person-outline"
        placeholder={t("Alice")}
        autoComplete="name"
        textContentType="name"
      />
      <TextField
        {...field("password")}
        ref={passwordField}
        label={t("Password")}
        icon="lock-closed-outline"
        placeholder={t("At least 8 characters")}
        {...NEW_PASSWORD}
      />
      <FormError text={error} />
      <Button
        title={t("Create account")}
        size="lg"
        icon="sparkles-outline"
        loading={running !== null}
        onPress={send}
      />
    </Screen>
  );
}
