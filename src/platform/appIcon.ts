/*
 * Passes the choice of the app's icon on to expo-alternate-app-icons; `change` waits for it and
 * drops its result.
 */
import { getAppIconName, setAlternateAppIcon, supportsAlternateIcons } from "expo-alternate-app-icons";
import type { AppIcon } from "./contracts";

export const appIcon: AppIcon = {
  isOffered: supportsAlternateIcons,
  current: getAppIconName,
  async change(name) {
    await setAlternateAppIcon(name);
  },
};
