import { requireOptionalNativeModule } from "expo";
import type { BarStyle, NavigationBar } from "./contracts";

/** Of expo-navigation-bar, whose own script leaves out what it told the phone last, also in a new window. */
const systemBar = requireOptionalNativeModule<{ setStyle(style: BarStyle): Promise<void> }>(
  "ExpoNavigationBar",
);

export const navigationBar: NavigationBar = {
  setStyle: (style) => void systemBar?.setStyle(style).catch(() => {}), // there is no window just now
};
