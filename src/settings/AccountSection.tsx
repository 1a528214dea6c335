/*
 * Draws the account rows of the settings. Devices, passkeys and accounts lead to screens of their
 * own, while changing the password and deleting the account happen in place, each steered by a
 * local flag. The delete sheet sits outside the section and stays mounted, so only its visible
 * prop opens and closes it.
 */
import { router } from "expo-router";
import { useState } from "react";
import Animated, { LinearTransition } from "react-native-reanimated";
import { useE2eeStore } from "../crypto/e2eeStore";
import { t } from "../foundation/i18n";
import { Row } from "../ui/controls/Row";
import { Section } from "../ui/controls/Section";
import { DeleteAccountSheet } from "./DeleteAccountSheet";
import { PasswordForm } from "./PasswordForm";

export function AccountSection() {
  // Affects only the wording under "Change password": with ready keys it adds what the other
  // devices need to sign back in. The selector returns a boolean, so status changes that don't
  // alter the answer cause no render.
  const hasKeys = useE2eeStore(({ status }) => status === "ready");
  // While true, the form takes the place of its row. Closing it unmounts the form, so anything
  // held in its own state is gone the next time.
  const [isChangingPassword, setChangingPassword] = useState(false);
  const [isDeleting, setDeleting] = useState(false);
  // Swapping the password row for the taller form changes this view's height; the layout
  // transition springs to the new size instead of jumping.
  return (
    <Animated.View layout={LinearTransition.springify().damping(20)}>
      <Section label={t("ACCOUNT")}>
        <Row
          icon="phone-portrait"
          tint="#5B4BFF"
          label={t("Devices")}
          description={t(
            "Where you're signed in. Set up a new phone, or sign out one you don't use or don't recognise.",
          )}
          onPress={() => router.navigate("/devices")}
        />
        <Row
          icon="finger-print"
          tint="#1FA971"
          label={t("Passkeys")}
          description={t("Sign in with Face ID, a fingerprint or your computer’s lock")}
          onPress={() => router.navigate("/passkeys")}
        />
        <Row
          icon="people"
          tint="#4FACFE"
          label={t("Accounts")}
          description={t("Add another account to this phone, and switch between them")}
          onPress={() => router.navigate("/accounts")}
        />
        {isChangingPassword ? (
          <PasswordForm onClose={() => setChangingPassword(false)} />
        ) : (
          <Row
            icon="key"
            tint="#F7971E"
            label={t("Change password")}
            description={
              hasKeys
                ? t(
                    "Signs your other devices out: to sign back in, they need this phone or your recovery phrase",
                  )
                : t("Signs your other devices out")
            }
            onPress={() => setChangingPassword(true)}
          />
        )}
        <Row
          icon="trash"
          tint="#EB5757"
          label={t("Delete account")}
          description={t("Removes your account from this server")}
          onPress={() => setDeleting(true)}
        />
      </Section>
      <DeleteAccountSheet visible={isDeleting} onClose={() => setDeleting(false)} />
    </Animated.View>
  );
}
