import { View } from "react-native";
import type { InertViewProps } from "./contracts";

/** What is covered takes no touches anyway; this keeps screen readers out. */
export function InertView({ isInert, ...view }: InertViewProps) {
  return <View {...view} aria-hidden={isInert} />;
}
