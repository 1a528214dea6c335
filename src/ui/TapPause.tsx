import { useEffect, useState } from "react";
import { StyleSheet, View } from "react-native";
import { NOTICE_MS } from "../platform/tapRule";

interface TapPauseProps {
  /** What stands where, if it can move. */
  order?: string;
  /** The view itself can come at any moment, and not only with its page. */
  comesAlone?: boolean;
}

/** The last thing in a view with rows of which one tap calls or lets in: when they move, it takes the taps for a moment. */
export function TapPause({ order = "", comesAlone = false }: TapPauseProps) {
  const [noticed, notice] = useState(comesAlone ? null : order);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    // A busy phone shows it much later.
    const frame = requestAnimationFrame(() => {
      timer = setTimeout(notice, NOTICE_MS, order);
    });
    return () => {
      cancelAnimationFrame(frame);
      clearTimeout(timer);
    };
  }, [order]);
  // Phones make no view of one that draws nothing, and a tap would go through.
  return order !== noticed && <View collapsable={false} style={StyleSheet.absoluteFill} />;
}
