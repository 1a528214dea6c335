/*
 * Draws three bars of rising height and lights as many of them as the connection quality is worth,
 * from the lowest up.
 */
import { StyleSheet, View } from "react-native";
import { useCallTheme } from "../callScheme";
import { signalBars } from "./connectionQuality";

/** Draws nothing while there is no reading. */
export function SignalBars({ quality }: { quality: string }) {
  const theme = useCallTheme();
  const bars = signalBars(quality);
  if (bars === null) return null;
  // Only a single bar takes the warning colour. A lost connection has 0 bars, so `lit` goes unused
  // and all three stay dim, at heights 4, 7 and 10.
  const lit = bars === 1 ? theme.warning : "#FFFFFF";
  return (
    <View style={styles.bars}>
      {[0, 1, 2].map((index) => (
        <View
          key={index}
          style={[
            styles.bar,
            { height: 4 + 3 * index, backgroundColor: index < bars ? lit : "rgba(255,255,255,0.3)" },
          ]}
        />
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  bars: { alignItems: "flex-end", flexDirection: "row", gap: 2 },
  bar: { borderRadius: 1, width: 3 },
});
