import { AndroidAudioTypePresets, AudioSession } from "@livekit/react-native";
import type { CallKind } from "../model/enumerations";

/** Where the sound of calls goes. */
export const callAudio = {
  async start(kind: CallKind) {
    await AudioSession.configureAudio({
      android: {
        preferredOutputList:
          kind === "video"
            ? ["bluetooth", "headset", "speaker", "earpiece"]
            : ["bluetooth", "headset", "earpiece", "speaker"],
        audioTypeOptions: AndroidAudioTypePresets.communication,
      },
      ios: { defaultOutput: kind === "video" ? "speaker" : "earpiece" },
    });
    await AudioSession.startAudioSession();
  },
  stop: () => AudioSession.stopAudioSession(),
};
