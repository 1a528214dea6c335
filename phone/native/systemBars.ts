import type { AppRun } from "../machine/AppRun";

/** Of the clock above and the buttons below, whether their signs are light or dark. */
export const systemBars = ({ phone: { barStyles } }: AppRun) => ({
  StatusBarManager: {
    setStyle(style: string) {
      barStyles.status = style.replace("-content", "");
    },
  },
  ExpoNavigationBar: {
    setStyle(style: string) {
      barStyles.navigation = style;
    },
  },
});
