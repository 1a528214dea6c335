import { useEffect } from "react";
import { db } from "../db/connection";
import { t } from "../foundation/i18n";
import { useInFront } from "../ui/useInFront";
import { ConversationPicker } from "./actions/ConversationPicker";
import { forwardTo } from "./actions/forwardTo";
import { forwardToList } from "./actions/forwardToList";
import { useChatControls, useChatFacts, usePanel } from "./chatControls";
import { RemindSheet } from "./later/RemindSheet";
import { ScheduleSheet } from "./later/ScheduleSheet";
import { isScheduled } from "./later/scheduledIn";
import { SendGuardSheet } from "./security/SendGuardSheet";
import { useSendGuard } from "./security/sendGuard";

/** The sheets between a message and its sending. */
export function SendingSheets() {
  const controls = useChatControls();
  const { id, meId, panels } = controls;
  const { usersById } = useChatFacts();
  const isForwarding = usePanel(({ forwardRows }) => forwardRows !== null);
  const scheduleTarget = usePanel((panels) => panels.scheduleTarget);
  const heldSend = usePanel((panels) => panels.heldSend);
  const guard = useSendGuard();
  const isInFront = useInFront();

  // Nothing goes out from a chat that the person has left without an answer.
  useEffect(() => () => panels.getState().heldSend?.answer(false), [panels]);

  const closeSchedule = (isDone: boolean) => {
    panels.setState({ scheduleTarget: null });
    if (scheduleTarget?.mode !== "new") return;
    // The answer alone may have been lost: left in the field, the text would be sent once more.
    scheduleTarget.onClosed(isDone || isScheduled(db, scheduleTarget.id));
  };
  return (
    <>
      <ConversationPicker
        visible={isForwarding}
        title={t("Forward to…")}
        meId={meId}
        usersById={usersById}
        onPick={(conversationId) => void forwardTo(conversationId, controls, guard, isInFront)}
        onPickList={(list) => void forwardToList(list, controls, isInFront)}
        onClose={() => panels.setState({ forwardRows: null })}
      />
      <ScheduleSheet target={scheduleTarget} conversationId={id} onClose={closeSchedule} />
      <RemindSheet />
      <SendGuardSheet held={heldSend} />
    </>
  );
}
