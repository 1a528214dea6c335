/*
 * A button that lets the person pick a photo, uploads it and makes it the account's avatar. The
 * work is done by changeAvatar, whose result decides whether success is announced; failures are
 * reported here, so the attempt itself doesn't reject.
 */
import { StyleSheet } from "react-native";
import { updateMe } from "../auth/updateMe";
import { accountInUse } from "../foundation/accountInUse";
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import { pickAvatar } from "../media-edit/pickMedia";
import { dropTemp } from "../media-pipeline/staging";
import { uploadFile } from "../media-pipeline/transfer";
import { tell } from "../ui/ask";
import { Button } from "../ui/Button";
import { toast } from "../ui/toast";
import { useAttempt } from "../ui/useAttempt";

export function ChangePhotoButton() {
  const { running, attempt } = useAttempt<"photo">();
  const change = async () => {
    try {
      if (await changeAvatar()) toast(t("Photo updated"), "success");
    } catch (error) {
      void tell(t("Could not update photo"), errorMessage(error));
    }
  };
  return (
    <Button
      title={running ? t("Uploading…") : t("Change photo")}
      variant="ghost"
      icon="camera-outline"
      loading={running !== null}
      onPress={() => attempt("photo", change)}
      style={styles.button}
    />
  );
}

const styles = StyleSheet.create({
  // Another one fits beside it; large letters take two lines.
  button: { maxWidth: "100%", paddingHorizontal: 12 },
});

/** False when none was chosen, or the person signed out meanwhile. */
async function changeAvatar(): Promise<boolean> {
  // Taken before the first wait, to have something to compare with later. Picking and uploading
  // can both take long, so it is checked after each: otherwise the photo could end up on another
  // account signed in meanwhile.
  const account = accountInUse();
  const photo = await pickAvatar();
  if (!photo || !account.isCurrent()) return false;
  // The temporary file is dropped once the upload settles, whether it succeeded or failed.
  const { id } = await uploadFile({ ...photo, purpose: "avatar" }).finally(() => dropTemp(photo.uri));
  if (!account.isCurrent()) return false;
  await updateMe({ avatarBlobId: id });
  return true;
}
