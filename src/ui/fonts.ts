import Ionicons from "@expo/vector-icons/Ionicons";
import { Inter_400Regular } from "@expo-google-fonts/inter/400Regular";
import { Inter_500Medium } from "@expo-google-fonts/inter/500Medium";
import { Inter_600SemiBold } from "@expo-google-fonts/inter/600SemiBold";
import { Inter_700Bold } from "@expo-google-fonts/inter/700Bold";
import { Unbounded_600SemiBold } from "@expo-google-fonts/unbounded/600SemiBold";
import { Unbounded_700Bold } from "@expo-google-fonts/unbounded/700Bold";
import { FontDisplay, useFonts } from "expo-font";
import { useEffect, useState } from "react";
import { LONGEST_FONT_WAIT } from "../platform/fontWait";

/** By the names that `Fonts` and the icons use. */
const FONT_FILES = {
  ...readableAtOnce({
    Inter_400Regular,
    Inter_500Medium,
    Inter_600SemiBold,
    Inter_700Bold,
    Unbounded_600SemiBold,
    Unbounded_700Bold,
  }),
  ...Ionicons.font,
};

/** True also when they failed to load: the app then starts with the system's fonts. */
export function useFontsReady(): boolean {
  const [areLoaded, error] = useFonts(FONT_FILES);
  const [hasWaited, setWaited] = useState(false);
  useEffect(() => {
    if (LONGEST_FONT_WAIT === Number.POSITIVE_INFINITY) return;
    const timer = setTimeout(() => setWaited(true), LONGEST_FONT_WAIT);
    return () => clearTimeout(timer);
  }, []);
  return areLoaded || hasWaited || error !== null;
}

/** Otherwise a browser hides texts until their font has come. */
function readableAtOnce(files: Record<string, number>) {
  const entries = Object.entries(files).map(([name, uri]) => [name, { uri, display: FontDisplay.SWAP }]);
  return Object.fromEntries(entries);
}
