/*
 * Asks the user before a chat is deleted and resolves to their answer; notes to oneself get a
 * shorter message, as there is no other person who keeps a copy.
 */
import type { Conversation } from "../db/conversationQueries";
import { t } from "../foundation/i18n";
import { confirm } from "../ui/ask";

/** Before a chat goes from all devices of the user. */
export function confirmDeletion(
  { noteToSelf }: Pick<Conversation, "noteToSelf">,
  name: string,
): Promise<boolean> {
  return confirm({
    title: t("Delete this chat?"),
    message: noteToSelf
      ? t("Your notes go from all your devices.")
      : t(
          "Its messages go from all your devices, and it leaves your chat list until a new message comes. {name} keeps theirs.",
          { name },
        ),
    action: t("Delete chat"),
    destructive: true,
  });
}
