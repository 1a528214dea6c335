import { useEffect } from "react";
import { goToChat } from "../links/goToChat";
import { cameraChat, takenMeanwhile } from "./cameraChat";
import type { Arrival } from "./compose/DraftEdits";
import { openMediaComposer } from "./composeSession";
import { prepareAssets } from "./pickMedia";

/** Leads back to the chat in which somebody took a photo, when the app ended behind the camera. */
export function CameraKeeper() {
  useEffect(() => {
    const conversationId = cameraChat();
    if (!conversationId) return;
    takenMeanwhile().then(
      (assets) => {
        if (assets.length === 0) return;
        const arrive: Arrival = (onReady) =>
          prepareAssets(assets, (item) => onReady({ ...item, isTaken: true }));
        openMediaComposer(conversationId, { count: assets.length, arrive });
        goToChat(conversationId);
      },
      () => {}, // the camera's answer is lost
    );
  }, []);
  return null;
}
