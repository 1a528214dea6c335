/*
 * Joins the composer of a chat to the stored draft, the edit in progress, the answered message and
 * the link previews. Typing goes into one `Writing` object, which reports back through callbacks
 * that save either the draft or the edit; changes to the stored draft from elsewhere flow back
 * into it. Sending first passes the guard and then either saves the edit or sends a new message
 * and clears the text. Sending later hands the text to a sheet through `panels` and clears the
 * draft only once that is scheduled.
 */
import { useEffect, useMemo, useRef, useState } from "react";
import { briefText } from "../../bubbles/messageText";
import type { ChatFacts } from "../../chats/chatFacts";
import { db } from "../../db/connection";
import { getConversation } from "../../db/conversationQueries";
import { t } from "../../foundation/i18n";
import { usePrefsStore } from "../../foundation/prefs";
import { useMediaComposer } from "../../media-edit/composeSession";
import { stagePreviewImage } from "../../media-pipeline/previewImage";
import { releaseStaged } from "../../media-pipeline/staging";
import { uuidv7 } from "../../model/ids";
import { EVERYONE } from "../../model/mentions";
import { NOTICE_MS } from "../../platform/tapRule";
import { changeDraft, type Draft, useDraftStore } from "../../sync/drafts";
import { maybeEngine } from "../../sync/engineInUse";
import { type ChatControls, useChatControls, useChatFacts, usePanel } from "../chatControls";
import { useSendGuard } from "../security/sendGuard";
import { Composer } from "./Composer";
import { fetchLinkPreview } from "./linkPreview";
import type { PersonToMention } from "./MentionPicker";
import { PreviewMaker } from "./PreviewMaker";
import { useHasEditedGone, useReplyTarget } from "./replyTarget";
import { saveEdit, sendText } from "./sendText";
import { Writing, type WrittenText } from "./Writing";

/** The composer of the open chat: its drafts, and the roads on which its texts leave. */
export function ChatComposer() {
  const controls = useChatControls();
  const { id, meId, panels } = controls;
  const facts = useChatFacts();
  const editing = usePanel((panels) => panels.editing);
  const replyTarget = useReplyTarget(id);
  const linkPreviews = usePrefsStore((prefs) => prefs.linkPreviews);
  const guard = useSendGuard();
  useMediaComposer(id, controls.afterOwnSend);
  // Made once for each mount and kept, since it holds the text being written. A new one at every
  // render would lose that.
  const [writing] = useState(() => writingOf(controls));
  const [previews] = useState(newPreviews);
  const people = useMemo(() => mentionCandidates(facts, meId), [facts, meId]);
  // `subscribe` returns the function that ends it, which the effect passes on as its cleanup.
  useEffect(
    () => useDraftStore.subscribe(({ byConversation }) => writing.follow(wordsOf(byConversation[id]))),
    [id, writing],
  );
  const editingId = editing?.id;
  useEffect(() => {
    // Its message has gone, or another one is being corrected by now. Coming back would correct the wrong one.
    const kept = useDraftStore.getState().byConversation[id]?.edit;
    // If the draft keeps a correction of message A while B or nothing is being edited, it is
    // dropped. If A is still being edited, it stays.
    if (kept && kept.id !== editingId) changeDraft(id, { edit: undefined });
  }, [id, editingId]);
  const hasEditedGone = useHasEditedGone(id, editingId);
  useEffect(() => {
    if (hasEditedGone) panels.setState({ editing: null });
  }, [hasEditedGone, panels]);

  // The same button sends the draft once the edit has ended, and so does the Enter key: twice must not mean both.
  const editEndedAt = useRef(0);
  const isSecondTap = () => Date.now() - editEndedAt.current < NOTICE_MS;
  const endEdit = () => {
    // Cancelling an edit comes through here as well, so a tap on send right after that is also
    // ignored.
    editEndedAt.current = Date.now();
    panels.setState({ editing: null });
  };

  const send = () => {
    const written = writing.outgoing();
    if (!written) return;
    // Read now and not taken from the render, because the guard may run this only after the person
    // has answered a question.
    const { editing } = panels.getState();
    if (editing) {
      // If the edit can't be saved, it stays open with its text.
      if (saveEdit(editing.id, written)) endEdit();
    } else {
      // The text is cleared last. The preview is taken along with the message, so it leaves with
      // this one and not with the next.
      sendText(controls, written, previews.take());
      writing.clear();
    }
  };
  const sendLater = () => {
    const { text, mentions } = writing.state.getState();
    // Blank text counts as nothing written, so no answer is taken over either. The sheet itself
    // still gets the text untrimmed.
    const written = text.trim() || null;
    guard.run(() => {
      // What is yet to be written in the sheet begins anew, and answers nothing.
      const replyToId = written && controls.replyToId();
      const onClosed = (isScheduled: boolean) => {
        // Whoever didn't wait for the answer may have come back to the chat, and be writing something else.
        const { text } = wordsOf(useDraftStore.getState().byConversation[id]);
        // Clears only if the message was scheduled and the stored draft is still the text in the
        // composer; otherwise something written since could be lost.
        if (!isScheduled || text !== writing.state.getState().text) return;
        previews.forget();
        writing.clear();
        // Only a reply that went along with the scheduled message is ended.
        if (replyToId) controls.setReplyTarget(null);
      };
      panels.setState({
        scheduleTarget: {
          ...{ mode: "new", id: uuidv7(), text, mentions, replyToId, onClosed },
          // Words changed in the sheet go back into the composer's text, so closing it without
          // scheduling doesn't lose them.
          onWrite: (changed) => writing.replace(changed),
        },
      });
    });
  };

  return (
    <Composer
      writing={writing}
      previews={previews}
      editing={editing}
      onCancelEdit={endEdit}
      replyingTo={
        replyTarget && {
          id: replyTarget.id,
          name:
            replyTarget.senderId === meId
              ? t("your own message")
              : (facts.usersById.get(replyTarget.senderId)?.displayName ?? t("Unknown")),
          text: briefText(replyTarget),
        }
      }
      onCancelReply={() => controls.setReplyTarget(null)}
      mentionCandidates={people}
      linkPreviews={linkPreviews}
      expireSeconds={facts.conversation?.expireSeconds ?? null}
      alone={facts.conversation?.noteToSelf ?? false}
      onSend={() => isSecondTap() || guard.run(send)}
      onSchedule={sendLater}
    />
  );
}

function writingOf({ id, panels }: ChatControls): Writing {
  // Looked up once, when the writing is made. A conversation that isn't found counts as having
  // readers.
  const hasReaders = !getConversation(db, id)?.noteToSelf;
  return new Writing(wordsOf(useDraftStore.getState().byConversation[id]), {
    // Saving the draft also drops a kept edit, and an empty list of mentions is stored as none.
    onChangeDraft: ({ text, mentions }) =>
      changeDraft(id, { text, mentions: mentions.length > 0 ? mentions : undefined, edit: undefined }),
    onChangeEdit(written) {
      const { editing } = panels.getState();
      // A change that arrives after the edit has ended has no message to belong to and is not
      // saved.
      if (editing) changeDraft(id, { edit: { id: editing.id, ...written } });
    },
    onTyping: (isTyping) => hasReaders && maybeEngine()?.setTyping(id, isTyping),
  });
}

/**
 * Fills in for a chat without a draft and for a draft that holds only an edit: both give an empty
 * text without mentions.
 */
function wordsOf({ text = "", mentions = [] }: Partial<Draft> = {}): WrittenText {
  return { text, mentions };
}

function newPreviews() {
  return new PreviewMaker({
    fetchPreview: fetchLinkPreview,
    stageImage: stagePreviewImage,
    releaseImage: releaseStaged,
  });
}

/** In a group: whoever is in it beside me, and all of them at once. */
function mentionCandidates(
  { isGroup, activeMemberIds, usersById }: ChatFacts,
  meId: string,
): PersonToMention[] {
  if (!isGroup) return [];
  const people = activeMemberIds.flatMap((userId) => {
    const user = userId === meId ? undefined : usersById.get(userId);
    if (!user) return [];
    return { userId, name: user.displayName, username: user.username, avatarBlobId: user.avatarBlobId };
  });
  // Naming everyone at once is offered from two others upwards. With three known members the list
  // is `EVERYONE` and two people; with two it is just the other one.
  return people.length > 1 ? [EVERYONE, ...people] : people;
}
