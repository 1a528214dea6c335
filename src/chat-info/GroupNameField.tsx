import { useEffect, useRef, useState } from "react";
import { api } from "../foundation/endpoints";
import { t } from "../foundation/i18n";
import { LIMITS } from "../model/limits";
import { TextField } from "../ui/TextField";
import { useInfoPage } from "./infoPage";

/** Saves when it is left. A page that closes doesn't always take the focus from its field first. */
export function GroupNameField() {
  const { chat, canEditGroup, save } = useInfoPage();
  const stored = chat.name ?? "";
  // Null while nothing is typed: the field then follows the stored name, which may change elsewhere.
  const [typed, setTyped] = useState<string | null>(null);
  const [saving, setSaving] = useState<string | null>(null);

  const leave = async () => {
    const name = typed?.trim();
    setTyped(null);
    if (!name || name === (saving ?? stored)) return;
    setSaving(name);
    await save(() => api.conversations.rename(chat.id, name), t("Group renamed"));
    setSaving((last) => (last === name ? null : last));
  };

  const latest = useRef(leave);
  useEffect(() => {
    latest.current = leave;
  });
  useEffect(() => () => void latest.current(), []);

  return (
    <TextField
      label={t("Group name")}
      icon="people-outline"
      value={typed ?? saving ?? stored}
      onChangeText={setTyped}
      onBlur={leave}
      editable={canEditGroup}
      maxLength={LIMITS.MAX_GROUP_NAME_CHARS}
      autoComplete="off"
      returnKeyType="done"
    />
  );
}
