import { useMemo, useState } from "react";
import type { ChatFacts } from "../../chats/chatFacts";
import { db } from "../../db/connection";
import { getConversation } from "../../db/conversationQueries";
import { t } from "../../foundation/i18n";
import { usePrefsStore } from "../../foundation/prefs";
import { stagePreviewImage } from "../../media-pipeline/previewImage";
import { releaseStaged } from "../../media-pipeline/staging";
import { previewText } from "../../model/contentRules";
import { EVERYONE } from "../../model/mentions";
import { useDraftStore } from "../../sync/drafts";
import { maybeEngine } from "../../sync/engineInUse";
import { type OpenChat, useChatFacts, useOpenChat, usePanel } from "../openChat";
import { useSendGuard } from "../security/sendGuard";
import { Composer } from "./Composer";
import { fetchLinkPreview } from "./linkPreview";
import type { PersonToMention } from "./MentionPicker";
import { PreviewMaker } from "./PreviewMaker";
import { saveEdit, sendText } from "./sendText";
import { Writing } from "./Writing";

/** The composer of the open chat: its drafts, and the roads on which its texts leave. */
export function ChatComposer() {
  const openChat = useOpenChat();
  const { meId, panels } = openChat;
  const facts = useChatFacts();
  const editing = usePanel((panels) => panels.editing);
  const replyTarget = usePanel((panels) => panels.replyTarget);
  const linkPreviews = usePrefsStore((prefs) => prefs.linkPreviews);
  const guard = useSendGuard();
  const [writing] = useState(() => draftOf(openChat));
  const [previews] = useState(newPreviews);
  const people = useMemo(() => peopleToMention(facts, meId), [facts, meId]);

  const send = () => {
    const written = writing.outgoing();
    if (!written) return;
    const { editing } = panels.getState();
    if (editing) {
      saveEdit(editing.id, written);
      panels.setState({ editing: null });
    } else {
      sendText(openChat, written, previews.take());
      writing.clear();
    }
  };
  const sendLater = () => {
    const written = writing.outgoing();
    if (!written) return;
    guard.run(() => {
      const replyToId = panels.getState().replyTarget?.id ?? null;
      const onClosed = (isScheduled: boolean) => {
        if (!isScheduled) return;
        previews.forget();
        writing.clear();
        if (replyToId) openChat.setReplyTarget(null);
      };
      panels.setState({ scheduleTarget: { mode: "new", ...written, replyToId, onClosed } });
    });
  };

  return (
    <Composer
      writing={writing}
      previews={previews}
      editing={editing}
      onCancelEdit={() => panels.setState({ editing: null })}
      replyingTo={
        replyTarget && {
          id: replyTarget.id,
          name:
            replyTarget.senderId === meId
              ? t("your own message")
              : (facts.usersById.get(replyTarget.senderId)?.displayName ?? t("Unknown")),
          text: previewText(replyTarget.kind, replyTarget.content, t),
        }
      }
      onCancelReply={() => openChat.setReplyTarget(null)}
      peopleToMention={people}
      linkPreviews={linkPreviews}
      expireSeconds={facts.conversation?.expireSeconds ?? null}
      onSend={() => guard.run(send)}
      onSendLater={sendLater}
    />
  );
}

function draftOf({ id, panels }: OpenChat): Writing {
  const { text = "", mentions = [] } = useDraftStore.getState().byConversation[id] ?? {};
  const hasReaders = !getConversation(db, id)?.noteToSelf;
  return new Writing(
    { text, mentions },
    {
      onDraft({ text, mentions }) {
        const replyToId = panels.getState().replyTarget?.id ?? null;
        const draft = { text, replyToId, ...(mentions.length > 0 && { mentions }) };
        useDraftStore.getState().set(id, draft);
      },
      onTyping: (isTyping) => hasReaders && maybeEngine()?.setTyping(id, isTyping),
    },
  );
}

function newPreviews() {
  return new PreviewMaker({
    fetchPreview: fetchLinkPreview,
    stageImage: stagePreviewImage,
    releaseImage: releaseStaged,
  });
}

/** In a group: whoever is in it beside me, and all of them at once. */
function peopleToMention(
  { isGroup, activeMemberIds, usersById }: ChatFacts,
  meId: string,
): PersonToMention[] {
  if (!isGroup) return [];
  const people = activeMemberIds.flatMap((userId) => {
    const user = userId === meId ? undefined : usersById.get(userId);
    if (!user) return [];
    return { userId, name: user.displayName, username: user.username, avatarBlobId: user.avatarBlobId };
  });
  return people.length > 1 ? [EVERYONE, ...people] : people;
}
