import {
  ImpactFeedbackStyle,
  impactAsync,
  NotificationFeedbackType,
  notificationAsync,
  selectionAsync,
} from "expo-haptics";
import type { Haptics } from "./contracts";

export const haptics: Haptics = {
  play(kind) {
    // A phone without the motor refuses; nobody needs to know.
    start(kind).catch(() => {});
  },
};

function start(kind: Parameters<Haptics["play"]>[0]) {
  switch (kind) {
    case "selection":
      return selectionAsync();
    case "light":
      return impactAsync(ImpactFeedbackStyle.Light);
    case "medium":
      return impactAsync(ImpactFeedbackStyle.Medium);
    case "success":
      return notificationAsync(NotificationFeedbackType.Success);
    case "warning":
      return notificationAsync(NotificationFeedbackType.Warning);
    case "error":
      return notificationAsync(NotificationFeedbackType.Error);
  }
}
