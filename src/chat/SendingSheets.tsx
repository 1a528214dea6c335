import { useEffect } from "react";
import { t } from "../foundation/i18n";
import { ConversationPicker } from "./actions/ConversationPicker";
import { forwardTo } from "./actions/forwardTo";
import { ScheduleSheet } from "./later/ScheduleSheet";
import { useChatFacts, useOpenChat, usePanel } from "./openChat";
import { SendGuardSheet } from "./security/SendGuardSheet";
import { useSendGuard } from "./security/sendGuard";

/** The sheets between a message and its sending. */
export function SendingSheets() {
  const openChat = useOpenChat();
  const { id, meId, panels } = openChat;
  const { usersById } = useChatFacts();
  const isForwarding = usePanel(({ forwardRows }) => forwardRows !== null);
  const scheduleTarget = usePanel((panels) => panels.scheduleTarget);
  const heldSend = usePanel((panels) => panels.heldSend);
  const guard = useSendGuard();

  // Nothing goes out from a chat that the person has left without an answer.
  useEffect(() => () => panels.getState().heldSend?.answer(false), [panels]);

  const closeSchedule = (isDone: boolean) => {
    panels.setState({ scheduleTarget: null });
    if (scheduleTarget?.mode === "new") scheduleTarget.onClosed(isDone);
  };
  return (
    <>
      <ConversationPicker
        visible={isForwarding}
        title={t("Forward to…")}
        meId={meId}
        usersById={usersById}
        onPick={(conversationId) => void forwardTo(conversationId, openChat, guard)}
        onClose={() => panels.setState({ forwardRows: null })}
      />
      <ScheduleSheet target={scheduleTarget} conversationId={id} onClose={closeSchedule} />
      <SendGuardSheet held={heldSend} />
    </>
  );
}
