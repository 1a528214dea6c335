import { requireOptionalNativeModule } from "expo";
import type { PictureInPictureParams } from "expo-pip";
import { AppState, DeviceEventEmitter, Platform } from "react-native";
import type { SmallWindow } from "./smallWindowContract";

/** expo-pip, as the Android project has it (`scripts/libraryMends.cjs`). */
interface WindowModule {
  isInPipMode(): boolean;
  setPictureInPictureParams(params: PictureInPictureParams): void;
  enterPipMode(params: PictureInPictureParams): void;
  leavePipMode(): void;
  addListener(event: "onPipActionPressed", listener: (press: { action: string }) => void): { remove(): void };
}

/** From this level on, the system opens the window by itself. */
const ANDROID_12 = 31;

const native = requireOptionalNativeModule<WindowModule>("ExpoPip");

export const smallWindow = native && makeSmallWindow(native);

function makeSmallWindow(native: WindowModule): SmallWindow {
  const opensAtEachLeave = Number(Platform.Version) < ANDROID_12;
  let params: PictureInPictureParams = {};
  if (opensAtEachLeave) {
    AppState.addEventListener("change", (state) => {
      // Later it is refused: the app is only on its way out now.
      if (state === "background" && params.autoEnterEnabled) quietly(() => native.enterPipMode(params));
    });
  }
  return {
    opensAtEachLeave,
    prepare({ enabled, width, height, muted, labels }) {
      params = {
        autoEnterEnabled: enabled,
        ...(width > 0 && height > 0 && { width, height }),
        actions: [
          {
            action: "microphone",
            iconName: muted ? "microphone_off" : "microphone",
            title: labels.microphone,
            description: labels.microphone,
          },
          { action: "hangUp", iconName: "hang_up", title: labels.hangUp, description: labels.hangUp },
        ],
      };
      quietly(() => native.setPictureInPictureParams(params));
    },
    isOpen: () => native.isInPipMode(),
    leave: () => quietly(() => native.leavePipMode()),
    onChange(listener) {
      // The module itself hears nothing of it when the app was started without a screen, as by a call.
      const subscription = DeviceEventEmitter.addListener("smallWindow", listener);
      return () => subscription.remove();
    },
    onAction(listener) {
      const subscription = native.addListener("onPipActionPressed", ({ action }) =>
        listener(action === "hangUp" ? "hangUp" : "microphone"),
      );
      return () => subscription.remove();
    },
  };
}

/** Phones with little memory have no such windows, and refuse whatever is asked of them. */
function quietly(ask: () => void) {
  try {
    ask();
  } catch {
    // The call goes on without one.
  }
}
