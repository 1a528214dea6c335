import { setStringAsync } from "expo-clipboard";
import type { MessageRow } from "../../bubbles/messageRow";
import { db } from "../../db/connection";
import { countPins, type Message } from "../../db/messageQueries";
import type { User } from "../../db/peopleQueries";
import { t } from "../../foundation/i18n";
import { previewText } from "../../model/contentRules";
import { LIMITS } from "../../model/limits";
import { mentionsOf } from "../../model/mentions";
import { haptics } from "../../platform/haptics";
import { getEngine } from "../../sync/engineInUse";
import { confirm, tell } from "../../ui/ask";
import { toast } from "../../ui/toast";
import type { ChatControls } from "../chatControls";
import type { MessageAction } from "./offeredActions";

type Actions = Record<MessageAction, () => unknown>;

export function runMessageAction(
  action: MessageAction,
  row: MessageRow,
  controls: ChatControls,
  usersById: ReadonlyMap<string, User>,
) {
  const { panels } = controls;
  const { message } = row;
  const actions: Actions = {
    reply: () => controls.setReplyTarget(message),
    copy: () => copy(message),
    select: () => panels.setState({ selection: new Set([message.id]) }),
    edit: () =>
      panels.setState({
        editing: { id: message.id, text: textOf(message), mentions: mentionsOf(message.content) },
      }),
    info: () => panels.setState({ infoRow: row }),
    pin: () => pin(message),
    unpin() {
      getEngine().setPinned(message.id, false);
      toast(t("Unpinned"));
    },
    star: () => toggleStar(message),
    unstar: () => toggleStar(message),
    forward: () => panels.setState({ forwardRows: [row] }),
    delete: () => deleteForEveryone(message),
    hide: () => getEngine().hideMessageLocally(message.id),
    report() {
      const user = usersById.get(message.senderId);
      const { id, conversationId } = message;
      if (!user) return;
      panels.setState({
        reportTarget: { user, message: { id, conversationId, excerpt: reportExcerpt(message) } },
      });
    },
  };
  actions[action]();
}

async function copy(message: Message) {
  await setStringAsync(textOf(message));
  toast(t("Copied"), "success");
}

async function pin({ id, conversationId }: Message) {
  const { MAX_PINNED_MESSAGES } = LIMITS;
  if (countPins(db, conversationId) >= MAX_PINNED_MESSAGES) {
    await tell(
      t("Too many pins"),
      t("Up to {MAX_PINNED_MESSAGES} messages can be pinned. Unpin one from the bar at the top first.", {
        MAX_PINNED_MESSAGES,
      }),
    );
    return;
  }
  getEngine().setPinned(id, true);
  haptics.play("success");
  toast(t("Pinned for everyone"), "success");
}

function toggleStar({ id }: Message) {
  toast(getEngine().toggleStar(id) ? t("Starred") : t("Unstarred"), "success");
}

async function deleteForEveryone({ id }: Message) {
  const isSure = await confirm({
    title: t("Delete for everyone?"),
    message: t("This removes the message for all members."),
    action: t("Delete"),
    destructive: true,
  });
  if (isSure) getEngine().deleteMessage(id);
}

function textOf({ content }: Message): string {
  return typeof content.text === "string" ? content.text : "";
}

/** What the admins get to read. */
function reportExcerpt({ kind, content }: Message): string {
  if (kind === "text" && typeof content.text === "string") return content.text;
  const { caption, ...rest } = content;
  const what = previewText(kind, rest, t);
  return typeof caption === "string" && caption !== "" ? `${what}: ${caption}` : what;
}
