import { joinCall, startCall } from "../../calls/callActions";
import { selectOngoing, useCallStore } from "../../calls/callStore";
import { t } from "../../foundation/i18n";
import type { CallKind } from "../../model/enumerations";
import { IconButton } from "../../ui/IconButton";

/** Lead into the call that goes on in this chat, if there is one. */
export function CallButtons({ chatId }: { chatId: string }) {
  const call = (kind: CallKind) => {
    const isGoingOn = selectOngoing(chatId)(useCallStore.getState()) !== null;
    void (isGoingOn ? joinCall(chatId) : startCall(chatId, kind));
  };
  return (
    <>
      <IconButton
        icon="call-outline"
        variant="plain"
        accessibilityLabel={t("Voice call")}
        onPress={() => call("voice")}
      />
      <IconButton
        icon="videocam-outline"
        variant="plain"
        accessibilityLabel={t("Video call")}
        onPress={() => call("video")}
      />
    </>
  );
}
