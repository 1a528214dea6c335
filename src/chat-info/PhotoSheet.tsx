/*
 * Changes or removes the group's photo. A new one is picked, uploaded as an avatar, and only then
 * set on the group by the id that the upload returned. Both ways close the sheet first and finish
 * through the page's save.
 */
import { api } from "../foundation/endpoints";
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import { pickAvatar } from "../media-edit/pickMedia";
import { dropTemp } from "../media-pipeline/staging";
import { uploadFile } from "../media-pipeline/transfer";
import { tell } from "../ui/ask";
import { Icon } from "../ui/Icon";
import { BottomSheet, SheetRow } from "../ui/Sheet";
import { useTheme } from "../ui/theme";
import { useInfoPage } from "./infoPage";

export function PhotoSheet() {
  const theme = useTheme();
  const { chat, sheet, show, save } = useInfoPage();

  const choosePhoto = async () => {
    try {
      const photo = await pickAvatar();
      // Nothing was picked, so there is neither a file to drop nor an error to tell.
      if (!photo) return;
      // The picked file is dropped whether the upload succeeds or fails. A failure still reaches
      // the catch below, and setPhoto is then not called.
      const { id } = await uploadFile({ ...photo, purpose: "avatar" }).finally(() => dropTemp(photo.uri));
      await save(() => api.conversations.setPhoto(chat.id, id), t("Group photo updated"));
    } catch (error) {
      void tell(t("Something went wrong"), errorMessage(error));
    }
  };
  // A null id takes the photo away; save gets no message for this.
  const removePhoto = () => save(() => api.conversations.setPhoto(chat.id, null));
  return (
    <BottomSheet visible={sheet?.name === "photo"} title={t("Group photo")} onClose={() => show(null)}>
      <SheetRow
        icon={<Icon name="images-outline" size={22} color={theme.accent} />}
        label={t("Choose photo")}
        onPress={() => {
          // Closed before the picker opens, so that the two do not lie over each other. Nobody
          // waits for choosePhoto, which is why it catches its errors itself.
          show(null);
          void choosePhoto();
        }}
      />
      {chat.avatarBlobId && (
        <SheetRow
          icon={<Icon name="trash-outline" size={22} color={theme.danger} />}
          label={t("Remove photo")}
          destructive
          onPress={() => {
            show(null);
            void removePhoto();
          }}
        />
      )}
    </BottomSheet>
  );
}
