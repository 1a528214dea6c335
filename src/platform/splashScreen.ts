import * as SplashScreen from "expo-splash-screen";

const FADE_MS = 320;

SplashScreen.preventAutoHideAsync().catch(() => {}); // without it the app shows itself a little early
SplashScreen.setOptions({ duration: FADE_MS, fade: true });

/** What stands there from the start until the app has something to show. */
export const splashScreen = { hide: () => SplashScreen.hide() };
