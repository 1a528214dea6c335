/*
 * Asks for an optional name, makes a call link and then offers it for sharing. The button and the
 * keyboard's submit key start the same attempt, whose error appears at the text field.
 */
import { View } from "react-native";
import { createCallLink, type MyCallLink } from "../../calls/myCallLinks";
import { t } from "../../foundation/i18n";
import { LIMITS } from "../../model/limits";
import { Button } from "../../ui/Button";
import { SHEET_FORM } from "../../ui/FormParts";
import { BottomSheet } from "../../ui/Sheet";
import { whenSheetsSettled } from "../../ui/sheets";
import { ThemedText } from "../../ui/Text";
import { TextField } from "../../ui/TextField";
import { useAttempt } from "../../ui/useAttempt";
import { useKeptForm } from "../../ui/useKeptForm";
import { shareLink } from "./shareLink";

interface CreateLinkSheetProps {
  visible: boolean;
  onClose: () => void;
  onCreated: (link: MyCallLink) => void;
}

/** What was typed stays for the next time, unless a link was made of it. */
export function CreateLinkSheet({ visible, onClose, onCreated }: CreateLinkSheetProps) {
  const [name, setName] = useKeptForm("call link", "", "");
  const { running, error, attempt, forgetError } = useAttempt<"create">();
  const create = () =>
    attempt("create", async () => {
      // A name of nothing but spaces counts as none and is passed as null.
      const link = await createCallLink(name.trim() || null);
      // Comes after the link is made, so a failure leaves the typed name in place for another try.
      setName("");
      onCreated(link);
      // The parent closes this sheet when it hears of the link. Sharing waits for that, so that it
      // does not open over a sheet still on its way out.
      await whenSheetsSettled();
      await shareLink(link);
    });
  return (
    <BottomSheet visible={visible} onClose={onClose} title={t("New call link")}>
      <View style={SHEET_FORM}>
        <TextField
          autoFocus
          label={t("Name (optional)")}
          placeholder={t("Friday catch-up")}
          maxLength={LIMITS.MAX_CALL_LINK_NAME_CHARS}
          value={name}
          error={error}
          onChangeText={(text) => {
            setName(text);
            // The error was about the last attempt, so it goes as soon as the text changes.
            forgetError();
          }}
          onSubmitEditing={() => void create()}
        />
        <ThemedText type="caption" secondary>
          {t(
            "Only people with the link see its name. The call is end-to-end encrypted with a key only the link carries.",
          )}
        </ThemedText>
        <Button title={t("Create and share")} loading={running !== null} onPress={() => void create()} />
      </View>
    </BottomSheet>
  );
}
