import {
  AudioModule,
  getRecordingPermissionsAsync,
  RecordingPresets,
  requestRecordingPermissionsAsync,
} from "expo-audio";
import { Platform } from "react-native";
import { fileStore } from "./fileStore";
import type { Microphone } from "./soundContracts";
import { setSoundMode } from "./soundMode";

export const CAN_RECORD = true;
/** The system stops listening while another app is in front, and goes on when the person comes back. */
export const RESTS_WHILE_AWAY = true;

const { HIGH_QUALITY } = RecordingPresets;
const OPTIONS = {
  ...HIGH_QUALITY,
  ...(Platform.OS === "ios" ? HIGH_QUALITY.ios : HIGH_QUALITY.android),
  isMeteringEnabled: true,
};

export const microphone: Microphone = {
  read: getRecordingPermissionsAsync,
  request: requestRecordingPermissionsAsync,

  async record() {
    await setSoundMode({ allowsRecording: true });
    const recorder = new AudioModule.AudioRecorder(OPTIONS);
    const end = async () => {
      recorder.release();
      await setSoundMode({ allowsRecording: false }).catch(() => {}); // it only decides how loud other sounds are
    };
    try {
      await recorder.prepareToRecordAsync();
      recorder.record();
    } catch (error) {
      await end();
      throw error;
    }
    return {
      status() {
        const { durationMillis, metering } = recorder.getStatus();
        return { durationMs: durationMillis, level: metering };
      },
      async stop() {
        const { uri } = recorder;
        try {
          // Android answers without an address when the file can't be played; iOS answers nothing at all.
          const outcome = (await recorder.stop()) as { url?: string } | undefined;
          if (!uri || (outcome && !outcome.url)) throw new Error("Nothing was recorded");
          return uri;
        } catch (error) {
          if (uri) fileStore.delete(uri);
          throw error;
        } finally {
          await end();
        }
      },
    };
  },
};
