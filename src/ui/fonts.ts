import Ionicons from "@expo/vector-icons/Ionicons";
import { Inter_400Regular } from "@expo-google-fonts/inter/400Regular";
import { Inter_500Medium } from "@expo-google-fonts/inter/500Medium";
import { Inter_600SemiBold } from "@expo-google-fonts/inter/600SemiBold";
import { Inter_700Bold } from "@expo-google-fonts/inter/700Bold";
import { Unbounded_600SemiBold } from "@expo-google-fonts/unbounded/600SemiBold";
import { Unbounded_700Bold } from "@expo-google-fonts/unbounded/700Bold";
import { useFonts } from "expo-font";

/** By the names that `Fonts` and the icons use. */
const FONT_FILES = {
  Inter_400Regular,
  Inter_500Medium,
  Inter_600SemiBold,
  Inter_700Bold,
  Unbounded_600SemiBold,
  Unbounded_700Bold,
  ...Ionicons.font,
};

/** True also when they failed to load: the app then starts with the system's fonts. */
export function useFontsReady(): boolean {
  const [areLoaded, error] = useFonts(FONT_FILES);
  return areLoaded || error !== null;
}
