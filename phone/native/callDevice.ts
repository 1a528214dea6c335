import type { AppRun } from "../machine/AppRun";
import type { Phone } from "../machine/Phone";

interface WindowParams {
  autoEnterEnabled: boolean;
  actions: { action: string; title: string }[];
}

/** What a call makes of the phone itself: the screen at the ear, the sound while it rings, and the small window. */
export class CallDevice {
  feelsEar = false;
  isDark = false;
  playsRingback = false;
  window: WindowParams | null = null;
  isSmall = false;
}

/** react-native-incall-manager and expo-pip. */
export const callDevice = ({ phone }: AppRun) => {
  const device = phone.callDevice;
  const become = (state: Partial<CallDevice>) => () => void Object.assign(device, state);
  return {
    InCallManager: {
      startProximitySensor: become({ feelsEar: true }),
      stopProximitySensor: become({ feelsEar: false }),
      turnScreenOff: become({ isDark: true }),
      turnScreenOn: become({ isDark: false }),
      startRingback: become({ playsRingback: true }),
      stopRingback: become({ playsRingback: false }),
    },
    ExpoPip: {
      isInPipMode: () => device.isSmall,
      setPictureInPictureParams: (window: WindowParams) => become({ window })(),
      leavePipMode: () => showSmall(phone, false, true),
    },
  };
};

/** The person lifts the phone to the ear, or takes it away. */
export function holdToEar({ app, callDevice }: Phone, isNear: boolean) {
  if (callDevice.feelsEar) app.emit("Proximity", { isNear });
}

/** The system shows the app in its small window, or no longer. */
export function showSmall({ app, callDevice }: Phone, isSmall: boolean, isUnseen = false) {
  callDevice.isSmall = isSmall;
  app.emit("smallWindow", isUnseen);
}

export function pressInSmallWindow({ app, callDevice }: Phone, title: string) {
  const { action } = callDevice.window!.actions.find((button) => button.title === title)!;
  app.emitFrom("ExpoPip", "onPipActionPressed", { action });
}
