import { Stack } from "expo-router";
import { GestureHandlerRootView } from "react-native-gesture-handler";
import { KeyboardProvider } from "react-native-keyboard-controller";
import { AskHost } from "../ui/AskHost";
import { useFontsReady } from "../ui/fonts";
import { Toaster } from "../ui/ToastHost";

export default function Layout() {
  if (!useFontsReady()) return null;
  return (
    <GestureHandlerRootView>
      <KeyboardProvider>
        <Stack screenOptions={{ headerShown: false }} />
        <Toaster />
        <AskHost />
      </KeyboardProvider>
    </GestureHandlerRootView>
  );
}
