/*
 * Draws two buttons that start a voice or a video call in the given chat. Neither waits for
 * startCall, so its outcome has to be told elsewhere.
 */
import { startCall } from "../../calls/callActions";
import { t } from "../../foundation/i18n";
import { IconButton } from "../../ui/IconButton";

export function CallButtons({ chatId }: { chatId: string }) {
  return (
    <>
      <IconButton
        icon="call-outline"
        variant="plain"
        accessibilityLabel={t("Voice call")}
        onPress={() => void startCall(chatId, "voice")}
      />
      <IconButton
        icon="videocam-outline"
        variant="plain"
        accessibilityLabel={t("Video call")}
        onPress={() => void startCall(chatId, "video")}
      />
    </>
  );
}
