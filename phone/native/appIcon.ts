import type { AppRun } from "../machine/AppRun";

/** expo-alternate-app-icons. */
export const appIcon = ({ phone }: AppRun) => ({
  ExpoAlternateAppIcons: {
    supportsAlternateIcons: true,
    getAppIconName: () => phone.icon,
    setAlternateAppIcon: async (name: string | null) => {
      phone.icon = name;
      return name;
    },
  },
});
