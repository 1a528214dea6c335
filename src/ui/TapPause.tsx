import { useEffect, useState } from "react";
import { StyleSheet, View } from "react-native";

/** Sooner, nobody sees that something else has come under the finger. */
const NOTICE_MS = 500;

interface TapPauseProps {
  /** What stands where. */
  order: string;
}

/** The last thing in a view with rows of which one tap calls or lets in: when they move, it takes the taps for a moment. */
export function TapPause({ order }: TapPauseProps) {
  const [noticed, notice] = useState(order);
  useEffect(() => {
    const timer = setTimeout(notice, NOTICE_MS, order);
    return () => clearTimeout(timer);
  }, [order]);
  // Phones make no view of one that draws nothing, and a tap would go through.
  return order !== noticed && <View collapsable={false} style={StyleSheet.absoluteFill} />;
}
