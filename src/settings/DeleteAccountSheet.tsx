/*
 * Asks for the password and deletes the account. After a successful deletion the sheet closes,
 * this device signs out and a toast confirms it, in that order; after a failure the sheet stays
 * open.
 */
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import { signOutHere } from "../auth/accounts/signOutHere";
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import { tell } from "../ui/ask";
import { Button } from "../ui/Button";
import { CURRENT_PASSWORD } from "../ui/FormParts";
import { BottomSheet } from "../ui/Sheet";
import { ThemedText } from "../ui/Text";
import { TextField } from "../ui/TextField";
import { Spacing } from "../ui/theme";
import { toast } from "../ui/toast";
import { useAttempt } from "../ui/useAttempt";
import { deleteAccount } from "./deleteAccount";

interface DeleteAccountSheetProps {
  visible: boolean;
  onClose: () => void;
}

export function DeleteAccountSheet({ visible, onClose }: DeleteAccountSheetProps) {
  const [password, setPassword] = useState("");
  const { running, attempt } = useAttempt<"delete">();

  // The sheet stays mounted while hidden, so without the reset a typed password would still be in
  // the field at the next opening. Closing by hand and closing after deletion both pass through
  // here.
  const close = () => {
    setPassword("");
    onClose();
  };
  const remove = () =>
    attempt("delete", async () => {
      try {
        await deleteAccount(password);
      } catch (error) {
        // Returning keeps the person signed in, with the password still filled in for another try.
        void tell(t("Could not delete the account"), errorMessage(error));
        return;
      }
      // Only reached once the account is gone: signing out earlier would leave a person signed out
      // with an undeleted account if the deletion failed. Closing goes first, as signing out may
      // take this screen away.
      close();
      await signOutHere();
      toast(t("Your account was deleted"), "success");
    });

  return (
    <BottomSheet visible={visible} title={t("Delete account")} onClose={close}>
      <View style={styles.content}>
        <ThemedText>
          {t(
            "This deletes your profile, photo, sign-in on every device and your place on the map, and takes you out of every chat. It cannot be undone.",
          )}
        </ThemedText>
        <ThemedText type="small" secondary>
          {t("Messages you already sent stay in your friends’ chats, shown as from “Deleted account”.")}
        </ThemedText>
        <TextField
          label={t("Your password")}
          {...CURRENT_PASSWORD}
          value={password}
          onChangeText={setPassword}
        />
        <Button
          title={t("Delete my account")}
          variant="danger"
          icon="trash-outline"
          disabled={!password}
          loading={running !== null}
          onPress={remove}
        />
      </View>
    </BottomSheet>
  );
}

const styles = StyleSheet.create({
  content: { gap: Spacing.three, paddingBottom: Spacing.two, paddingHorizontal: Spacing.four },
});
