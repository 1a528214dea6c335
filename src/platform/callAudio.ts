import { AndroidAudioTypePresets, AudioSession } from "@livekit/react-native";
import type { CallKind } from "../model/enumerations";

/** Enough for the busiest of phones. */
const MOST_LOOKS = 200;

let last: Promise<void> = Promise.resolve();

/** Where the sound of calls goes. */
export const callAudio = {
  start: (kind: CallKind) =>
    inTurn(async () => {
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
    }),
  stop: () => inTurn(end),
};

/** So that it finds what may be used only now. */
export function restartCallAudio(): Promise<void> {
  return inTurn(async () => {
    await end();
    await AudioSession.startAudioSession();
  });
}

/** The next call can begin while the last one still ends: its sound would stop with that. */
function inTurn(step: () => Promise<void>): Promise<void> {
  const turn = last.then(step);
  last = turn.catch(() => {});
  return turn;
}

/** It goes on for a moment, in which it can't be started. No timer: none goes off in the background. */
async function end() {
  await AudioSession.stopAudioSession();
  for (let looks = 0; looks < MOST_LOOKS; looks++) {
    if ((await AudioSession.getAudioOutputs()).length === 0) return;
  }
}
