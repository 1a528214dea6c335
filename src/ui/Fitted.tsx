/*
 * Measures the space it is given and the natural height of its content, and shrinks the content
 * when that is the taller of the two. Both heights arrive through onLayout, so the first drawing
 * is at full size.
 */
import { type ReactNode, useState } from "react";
import { StyleSheet, View } from "react-native";
import { Spacing } from "./theme";

/** A column in the middle. It can't be scrolled, so what is too tall is drawn smaller. */
export function Fitted({ children }: { children: ReactNode }) {
  const [room, setRoom] = useState(0);
  const [height, setHeight] = useState(0);
  // A room of 600 and a content of 750 give 0.8. Content that fits is never enlarged, and a room
  // of 0 means not measured yet. A transform leaves layout alone, so scaling does not change the
  // measured height and cannot set off another round.
  const scale = room > 0 && height > room ? room / height : 1;
  return (
    <View onLayout={({ nativeEvent }) => setRoom(nativeEvent.layout.height)} style={styles.room}>
      <View
        onLayout={({ nativeEvent }) => setHeight(nativeEvent.layout.height)}
        style={[styles.column, { transform: [{ scale }] }]}
      >
        {children}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  room: { alignItems: "center", flex: 1, justifyContent: "center" },
  column: {
    alignItems: "center",
    gap: Spacing.two,
    maxWidth: 440,
    paddingHorizontal: Spacing.four,
    paddingVertical: Spacing.three,
    width: "100%",
  },
});
