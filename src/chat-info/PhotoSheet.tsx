import { api } from "../foundation/endpoints";
import { t } from "../foundation/i18n";
import { pickAvatar } from "../media-pipeline/pickAvatar";
import { dropTemp } from "../media-pipeline/staging";
import { uploadFile } from "../media-pipeline/transfer";
import { storeChat } from "../sync/storeChat";
import { Icon } from "../ui/Icon";
import { BottomSheet, SheetRow } from "../ui/Sheet";
import { useTheme } from "../ui/theme";
import { toast } from "../ui/toast";
import { useInfoPage } from "./infoPage";

export function PhotoSheet() {
  const theme = useTheme();
  const { chat, meId, sheet, show, run, save } = useInfoPage();

  const choose = async () => {
    const photo = await pickAvatar();
    if (!photo) return;
    const { id } = await uploadFile({ ...photo, purpose: "avatar" }).finally(() => dropTemp(photo.uri));
    storeChat(await api.conversations.setPhoto(chat.id, id), meId);
    toast(t("Group photo updated"), "success");
  };
  return (
    <BottomSheet visible={sheet?.name === "photo"} title={t("Group photo")} onClose={() => show(null)}>
      <SheetRow
        icon={<Icon name="images-outline" size={22} color={theme.accent} />}
        label={t("Choose photo")}
        onPress={() => {
          show(null);
          void run(choose);
        }}
      />
      {chat.avatarBlobId && (
        <SheetRow
          icon={<Icon name="trash-outline" size={22} color={theme.danger} />}
          label={t("Remove photo")}
          destructive
          onPress={() => {
            show(null);
            void save(() => api.conversations.setPhoto(chat.id, null));
          }}
        />
      )}
    </BottomSheet>
  );
}
