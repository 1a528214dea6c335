import type { AppRun } from "../machine/AppRun";

/** How the app starts, rests and ends. */
export const lifecycle = ({ phone }: AppRun) => {
  const state = () => (phone.isAppInFront ? "active" : "background");
  return {
    AppState: {
      getConstants: () => ({ initialAppState: state() }),
      getCurrentAppState: (tell: (state: object) => void) => tell({ app_state: state() }),
    },
    CoreModule: { reloadAppAsync: () => phone.startAnew() },
    DeviceEventManager: { invokeDefaultBackPressHandler: () => phone.leave() },
    IntentAndroid: {
      getInitialURL: () => null,
      openURL: (address: string) => void phone.openedElsewhere.push(address),
    },
  };
};
