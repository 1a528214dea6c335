import { useEffect, useState } from "react";
import { AccessibilityInfo } from "react-native";

/** Whether one runs. What leaves by itself then has to stay until it was read. */
export function useScreenReader(): boolean {
  const [isOn, setIsOn] = useState(false);
  useEffect(() => {
    AccessibilityInfo.isScreenReaderEnabled().then(setIsOn, () => {});
    const subscription = AccessibilityInfo.addEventListener("screenReaderChanged", setIsOn);
    return () => subscription.remove();
  }, []);
  return isOn;
}
