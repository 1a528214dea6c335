import { DeviceEventEmitter } from "react-native";
import { callDevice } from "./callDevice";

/** Keeps the screen dark while something is close to it, so that a cheek presses nothing. Answers how to end that. */
export function darkenAtEar(): () => void {
  const device = callDevice();
  let isDark = false;
  const darken = (isNear: boolean) => {
    if (isNear === isDark) return;
    isDark = isNear;
    if (isNear) device.turnScreenOff();
    else device.turnScreenOn();
  };
  const subscription = DeviceEventEmitter.addListener("Proximity", ({ isNear }) => darken(isNear));
  device.startProximitySensor();
  return () => {
    subscription.remove();
    device.stopProximitySensor();
    darken(false); // still at the ear, it stays dark until it is taken away
  };
}
