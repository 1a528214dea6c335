/*
 * Lists the recipients of a view-once message under three states: opened, not opened, receipts
 * off. Two live queries feed it, one for the message with its opens and one for the people in the
 * chat, and a refresh asks for newer opens once the message is sent. Nothing is drawn until the
 * message is found.
 */
import { useEffect } from "react";
import { db } from "../../db/connection";
import { useDbQuery } from "../../db/liveQuery";
import { t } from "../../foundation/i18n";
import { refreshOpens } from "../../media-pipeline/viewOnceReports";
import { viewOnceRecipients, viewOnceView } from "../../media-pipeline/viewOnceView";
import { useChatControls } from "../chatControls";
import { dayTime } from "./dayTime";
import { Receiver, type ReceiverProps } from "./Receiver";

/** Who has opened what I sent to be opened once, who has not, and of whom nobody can say. */
export function ViewOnceOpens({ messageId }: { messageId: string }) {
  const { id, meId } = useChatControls();
  const view = useDbQuery(
    (db) => viewOnceView(db, messageId, meId),
    [messageId, meId],
    ["messages", "view_once_opens"],
  );
  // Hooks must run on every render, so the second query needs a value even before the first has
  // found the message.
  const sentAt = view?.sentAt ?? 0;
  const recipients = useDbQuery(
    (db) => viewOnceRecipients(db, id, meId, sentAt),
    [id, meId, sentAt],
    ["conversation_members"],
  );
  const isSent = view?.status === "sent";
  useEffect(() => {
    // Without an answer, what is known here stays.
    if (isSent) refreshOpens(db, id, messageId).catch(() => {});
  }, [isSent, id, messageId]);
  if (!view) return null;

  // Whoever has opened it is taken out here, so nobody gets a second row with the same key. An
  // open also outranks the setting: a person who opened it is shown as such even if `shares` is
  // false.
  const others = recipients.filter(({ userId }) => !view.opens.some((open) => open.userId === userId));
  const receivers = [
    ...view.opens.map(({ userId, openedAt }) => ({ userId, ...opened(dayTime(openedAt)) })),
    ...others.filter(({ shares }) => shares).map(({ userId }) => ({ userId, ...notOpened() })),
    ...others.filter(({ shares }) => !shares).map(({ userId }) => ({ userId, ...receiptsOff() })),
  ];
  return receivers.map((receiver) => <Receiver key={receiver.userId} {...receiver} />);
}

type OpenState = Omit<ReceiverProps, "userId">;

const opened = (value: string): OpenState => ({
  ...{ icon: "eye", tint: "accent" },
  state: t("Opened {value}", { value }),
  spoken: t("opened at {value}", { value }),
});
const notOpened = (): OpenState => ({
  ...{ icon: "eye-off-outline", tint: "textSecondary" },
  state: t("Not opened"),
  spoken: t("not opened yet"),
});
const receiptsOff = (): OpenState => ({
  ...{ icon: "remove", tint: "textSecondary" },
  state: t("Receipts off"),
  spoken: t("does not share read receipts"),
});
