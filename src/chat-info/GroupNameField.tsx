/*
 * Lets the group's name be changed in place: the field starts from the stored name, or from an
 * empty one, and hands a new name to the page's save together with the message to show for it.
 */
import { api } from "../foundation/endpoints";
import { t } from "../foundation/i18n";
import { LIMITS } from "../model/limits";
import { NameField } from "../ui/NameField";
import { useInfoPage } from "./infoPage";

export function GroupNameField() {
  const { chat, canEditGroup, save } = useInfoPage();
  return (
    <NameField
      label={t("Group name")}
      icon="people-outline"
      stored={chat.name ?? ""}
      save={(name) => save(() => api.conversations.rename(chat.id, name), t("Group renamed"))}
      editable={canEditGroup}
      maxLength={LIMITS.MAX_GROUP_NAME_CHARS}
      autoComplete="off"
    />
  );
}
