import type { ReactNode } from "react";
import { View } from "react-native";
import { Spacing } from "../theme";

/** Controls side by side, in as many lines as they need. */
export function Row({ children }: { children: ReactNode }) {
  return (
    <View style={{ alignItems: "center", flexDirection: "row", flexWrap: "wrap", gap: Spacing.three }}>
      {children}
    </View>
  );
}
