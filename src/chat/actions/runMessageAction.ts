/*
 * Carries out the one action chosen for a single message. A table with an entry for each action
 * name is built on every call, and only the chosen entry runs. Some entries set a field of the
 * shared `panels` state, which opens a sheet or a mode on the chat screen; others give the work to
 * the sync engine, or act on the device and answer with a toast. Ending a poll and both kinds of
 * deletion ask the person first and do nothing without a yes.
 */
import { setStringAsync } from "expo-clipboard";
import { router } from "expo-router";
import type { MessageRow } from "../../bubbles/messageRow";
import { db } from "../../db/connection";
import { countPins, type Message } from "../../db/messageQueries";
import type { User } from "../../db/peopleQueries";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { usePrefsStore } from "../../foundation/prefs";
import { stickerIdOf, toggledFavorite } from "../../foundation/rules/stickerValues";
import { previewText } from "../../model/contentRules";
import { LIMITS } from "../../model/limits";
import { mentionsOf } from "../../model/mentions";
import { haptics } from "../../platform/haptics";
import { sentPoll } from "../../polls/sentPoll";
import { photoStickerOf, saveChatSticker } from "../../stickers/chatStickers";
import { getEngine } from "../../sync/engineInUse";
import { confirm, tell } from "../../ui/ask";
import { toast } from "../../ui/toast";
import { useMessageExtras } from "../../voice/messageExtras";
import { transcribeNote } from "../../voice/transcribeNote";
import { translateMessage } from "../../voice/translateMessage";
import type { ChatControls } from "../chatControls";
import type { MessageAction } from "./offeredActions";
import { deleteForMe } from "./selectionActions";

/**
 * Being a `Record` over the whole union, this makes the type check fail as soon as an action is
 * added without an entry in the table. The results may be anything, promises included, since they
 * are dropped.
 */
type Actions = Record<MessageAction, () => unknown>;

/**
 * Returns before an async entry has finished, and hands nothing back: the caller can't tell
 * whether the person confirmed or whether the work failed. So an entry that can fail has to report
 * that itself. `usersById` is needed for reports only.
 */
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
    copy: () => copyText(textOf(message)),
    translate: () => translateMessage(message.id, textOf(message)),
    untranslate: () => useMessageExtras.getState().setTranslation(message.id, null),
    copyTranscript: () => copyText(message.transcript ?? ""),
    transcribe: () => transcribeNote(db, message),
    // Both sticker entries share one toggle. What happens depends on the favorites stored at the
    // time of the tap, not on which of the two names was chosen.
    favoriteSticker: () => toggleFavoriteSticker(message),
    unfavoriteSticker: () => toggleFavoriteSticker(message),
    saveSticker: () => saveSticker(message),
    // The selection starts with this message in it; the header's actions read their messages from
    // this set later.
    select: () => panels.setState({ selection: new Set([message.id]) }),
    edit: () =>
      panels.setState({
        editing: { id: message.id, text: textOf(message), mentions: mentionsOf(message.content) },
      }),
    /** No `push`: with a second tap it would open twice. */
    editPoll: () =>
      router.navigate({
        pathname: "/poll/new",
        params: { conversationId: message.conversationId, edit: message.id },
      }),
    endPoll: () => endPoll(message),
    info: () => panels.setState({ infoRow: row }),
    pin: () => pin(message),
    unpin() {
      getEngine().setPinned(message.id, false);
      toast(t("Unpinned"));
    },
    star: () => toggleStar(message),
    unstar: () => toggleStar(message),
    remind: () => panels.setState({ remindRow: row }),
    forward: () => panels.setState({ forwardRows: [row] }),
    delete: () => deleteForEveryone(message),
    hide: () => deleteForMe([message]),
    report() {
      const user = usersById.get(message.senderId);
      const { id, conversationId } = message;
      // A report needs the sender as a user. With no entry for that id in the map, the sheet stays
      // shut.
      if (!user) return;
      panels.setState({
        reportTarget: { user, message: { id, conversationId, excerpt: reportExcerpt(message) } },
      });
    },
  };
  actions[action]();
}

/**
 * The toast waits for the clipboard, so "Copied" doesn't show if writing to it fails.
 */
async function copyText(text: string) {
  await setStringAsync(text);
  toast(t("Copied"), "success");
}

function toggleFavoriteSticker(message: Message) {
  const { favoriteStickers, set } = usePrefsStore.getState();
  const sticker = stickerIdOf(message);
  // A message that gives no sticker id changes nothing and shows nothing.
  if (!sticker) return;
  const favorites = toggledFavorite(favoriteStickers, sticker);
  set({ favoriteStickers: favorites });
  // Read from the new list, so the words match what is stored now: with the sticker in it they say
  // it is a favorite, otherwise that it was removed.
  toast(favorites.includes(sticker) ? t("In your favorite stickers") : t("Removed from favorites"));
}

/**
 * Failures are caught here because `runMessageAction` doesn't wait for the promise; thrown
 * further, they would reach nobody and the person would see no answer.
 */
async function saveSticker(message: Message) {
  const attachment = photoStickerOf(message);
  if (!attachment) return;
  try {
    await saveChatSticker(attachment);
    toast(t("Saved to your stickers"), "success");
  } catch (error) {
    toast(errorMessage(error), "error");
  }
}

async function endPoll({ id }: Message) {
  const isSure = await confirm({
    title: t("End this poll?"),
    message: t("Nobody can vote after this. The results stay."),
    action: t("End poll"),
  });
  // Looked up after the question, so the poll that is closed has the content it has by then, not
  // the one from before the dialog. A "no" makes this `false`, and an unknown poll leaves it
  // empty; both end at the next line.
  const poll = isSure && sentPoll(id)?.poll;
  if (!poll) return;
  // The service's clock, which also tells which votes came in time.
  const closesAt = new Date(getEngine().serverNow()).toISOString();
  // The edit carries the whole poll again with `closesAt` added, so the question and options must
  // be spread in first. The toast shows only if the engine accepts the edit.
  if (getEngine().editMessage(id, { ...poll, closesAt })) toast(t("Poll ended"));
}

async function pin({ id, conversationId }: Message) {
  const { MAX_PINNED_MESSAGES } = LIMITS;
  // Counted before the new pin, hence `>=`: were the limit 3, a chat with 2 pins could take one
  // more, and one with 3 gets the notice instead. The count is for this conversation alone.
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

/**
 * The engine flips the star and answers with the new state, which picks the words. That is why
 * `star` and `unstar` can share this.
 */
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
  // Only the id goes to the engine, and no toast follows.
  if (isSure) getEngine().deleteMessage(id);
}

/**
 * Content is not typed closely enough to promise a text, so it is checked here. Anything but a
 * string gives "", which an edit then starts from.
 */
function textOf({ content }: Message): string {
  return typeof content.text === "string" ? content.text : "";
}

/** What the admins get to read. */
function reportExcerpt({ kind, content }: Message): string {
  // Plain text goes in whole, without the shortening a preview might bring.
  if (kind === "text" && typeof content.text === "string") return content.text;
  // The caption is taken out before the preview is made and added once at the end. If the preview
  // is "Photo" and the caption "Beach", the excerpt is "Photo: Beach"; with an empty caption it is
  // just "Photo".
  const { caption, ...rest } = content;
  const what = previewText(kind, rest, t);
  return typeof caption === "string" && caption !== "" ? `${what}: ${caption}` : what;
}
