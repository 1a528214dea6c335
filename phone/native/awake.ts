import type { AppRun } from "../machine/AppRun";

/** expo-keep-awake. It turns to the window only for the first and the last that wants it. */
export const awake = (app: AppRun) => {
  const tags = new Set<string>();
  const requireWindow = () => {
    if (!app.hasScreen) throw new Error("The current activity is no longer available");
  };
  return {
    ExpoKeepAwake: {
      activate(tag: string) {
        requireWindow();
        if (tags.size === 0) app.phone.isKeptAwake = true;
        tags.add(tag);
      },
      deactivate(tag: string) {
        requireWindow();
        if (tags.size === 1 && tags.has(tag)) app.phone.isKeptAwake = false;
        tags.delete(tag);
      },
    },
  };
};
