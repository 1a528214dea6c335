/*
 * Takes the phone's Back button until the returned function is called; true keeps each press from
 * going further.
 */
import { BackHandler } from "react-native";
import type { BackButton } from "./contracts";

export const backButton: BackButton = {
  hold(onPress) {
    const subscription = BackHandler.addEventListener("hardwareBackPress", () => {
      onPress?.();
      return true;
    });
    return () => subscription.remove();
  },
};
