import { setAudioModeAsync } from "expo-audio";
import { Platform } from "react-native";

/** Before something is heard or recorded. On Android this would put a call that is under way on the loudspeaker. */
export async function setSoundMode({ allowsRecording }: { allowsRecording: boolean }) {
  if (Platform.OS === "ios") await setAudioModeAsync({ allowsRecording, playsInSilentMode: true });
}
