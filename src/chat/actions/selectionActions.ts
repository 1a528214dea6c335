/*
 * Applies one action to all messages ticked in a chat. The selection holds ids only, so every
 * action first reads the messages afresh from the database. Copying, starring and forwarding leave
 * out view-once messages and end the selection at once; the reading has to come before that,
 * because ending it throws the ids away. Deleting keeps the selection until the person has agreed.
 * `deleteForMe` also serves the menu of a single message.
 */
import { and, asc, eq, isNull } from "drizzle-orm";
import { setStringAsync } from "expo-clipboard";
import { oneOf } from "../../db/batches";
import { db } from "../../db/connection";
import type { Message } from "../../db/messageQueries";
import type { User } from "../../db/peopleQueries";
import { messages } from "../../db/schema/chats";
import { t } from "../../foundation/i18n";
import { previewText } from "../../model/contentRules";
import { getEngine } from "../../sync/engineInUse";
import { confirm } from "../../ui/ask";
import { toast } from "../../ui/toast";
import type { ChatControls } from "../chatControls";
import { isForwardable } from "./forwarding";
import { transcript } from "./transcript";

/** What the header offers for several messages at once. View-once ones can only be deleted. */
export async function copySelection(controls: ChatControls, usersById: ReadonlyMap<string, User>) {
  const chosen = withoutViewOnce(controls);
  endSelection(controls);
  const readable = chosen.filter(({ undecryptable }) => !undecryptable);
  if (readable.length === 0) {
    // If `chosen` still holds something here, all of it is undecryptable, which may change later;
    // hence "yet".
    toast(chosen.length > 0 ? t("Nothing to copy yet") : t("View-once messages cannot be copied"));
    return;
  }
  // A known display name wins, even for my own messages; "You" only steps in when my user is not
  // in the map. The time is the server's, or this device's while there is none.
  const lines = readable.map(({ senderId, serverTs, clientTs, kind, content }) => ({
    sender: usersById.get(senderId)?.displayName ?? (senderId === controls.meId ? t("You") : t("Unknown")),
    at: serverTs ?? clientTs,
    text: kind === "text" && typeof content.text === "string" ? content.text : previewText(kind, content, t),
  }));
  // Several lines are sorted by `at` in there, so their order can differ from the order of the
  // query.
  await setStringAsync(transcript(lines));
  const { length } = readable;
  toast(length === 1 ? t("Copied") : t("Copied {length} messages", { length }), "success");
}

export function starSelection(controls: ChatControls) {
  const chosen = withoutViewOnce(controls);
  endSelection(controls);
  if (chosen.length === 0) {
    toast(t("View-once messages cannot be starred"));
    return;
  }
  const unstarred = chosen.filter(({ starredAt }) => starredAt === null);
  // The engine can only flip a star, so those already starred must be left out while others still
  // lack one. Of 5 chosen with 2 starred, the other 3 are flipped and all 5 end up starred; if all
  // 5 were starred, all 5 are flipped back.
  for (const { id } of unstarred.length > 0 ? unstarred : chosen) getEngine().toggleStar(id);
  if (unstarred.length > 0) toast(t("Starred"), "success");
  else toast(t("Unstarred"));
}

export function forwardSelection(controls: ChatControls) {
  const chosen = withoutViewOnce(controls);
  endSelection(controls);
  // Messages that don't qualify are dropped without a word as long as one remains. The toasts are
  // only for when none does.
  const sent = chosen.filter((message) => message.status === "sent" && isForwardable(message));
  if (sent.length > 0) controls.panels.setState({ forwardRows: sent.map((message) => ({ message })) });
  else if (chosen.length > 0) toast(t("Those have not been sent yet"));
  else toast(t("View-once messages cannot be forwarded"));
}

export async function deleteSelection(controls: ChatControls) {
  // Fixed before the question, so the number in the dialog is the number deleted, whatever is
  // ticked meanwhile.
  const chosen = chosenMessages(controls);
  if (await deleteForMe(chosen)) endSelection(controls);
}

/** From all devices of the person, who can still think better of it: the answer is false then. */
export async function deleteForMe(chosen: readonly Pick<Message, "id">[]): Promise<boolean> {
  const { length } = chosen;
  const isSure = await confirm({
    title:
      length === 1 ? t("Delete this message for you?") : t("Delete {length} messages for you?", { length }),
    message: t("They stay for everyone else in the chat."),
    action: t("Delete"),
    destructive: true,
  });
  // One call for each message. After a "no" nothing has been touched, and `false` lets the caller
  // keep its selection.
  if (isSure) for (const { id } of chosen) getEngine().hideMessageLocally(id);
  return isSure;
}

/**
 * In the order of the chat, without those that have been deleted or have disappeared since. They may have been chosen
 * further up than the screen holds rows now.
 */
export function chosenMessages({ panels }: ChatControls): Message[] {
  // No selection counts as an empty list of ids.
  const ids = [...(panels.getState().selection ?? [])];
  return db
    .select()
    .from(messages)
    .where(and(oneOf(messages.id, ids), eq(messages.hiddenLocally, false), isNull(messages.deletedAt)))
    .orderBy(asc(messages.place), asc(messages.clientTs))
    .all();
}

function withoutViewOnce(controls: ChatControls): Message[] {
  return chosenMessages(controls).filter(({ kind }) => kind !== "viewonce");
}

/**
 * Null and not an empty set, since a set with nothing in it would still mean that the person is
 * selecting.
 */
function endSelection({ panels }: ChatControls) {
  panels.setState({ selection: null });
}
