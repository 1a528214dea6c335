/*
 * Edits the display name through the shared name field, which gets the stored name and a save
 * function. The name is empty while no account is loaded.
 */
import { useAuthStore } from "../auth/authStore";
import { updateMe } from "../auth/updateMe";
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import { LIMITS } from "../model/limits";
import { tell } from "../ui/ask";
import { NameField } from "../ui/NameField";
import { toast } from "../ui/toast";

export function DisplayNameField() {
  const stored = useAuthStore(({ me }) => me?.displayName ?? "");
  return (
    <NameField
      label={t("Display name")}
      icon="person-outline"
      stored={stored}
      save={saveName}
      maxLength={LIMITS.MAX_DISPLAY_NAME_CHARS}
      autoComplete="name"
    />
  );
}

/**
 * Reports its own errors and answers with a boolean instead of throwing, so the field learns
 * whether the name was saved.
 */
async function saveName(displayName: string): Promise<boolean> {
  try {
    await updateMe({ displayName });
    toast(t("Name saved"), "success");
    return true;
  } catch (error) {
    void tell(t("Could not save"), errorMessage(error));
    return false;
  }
}
