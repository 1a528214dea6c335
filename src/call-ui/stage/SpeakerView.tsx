/*
 * Lays out one large stage and a strip of thumbs that scrolls, below the stage when upright and
 * beside it in landscape.
 */
import type { ReactNode } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import { Spacing } from "../../ui/theme";
import { THUMB } from "./TileFrame";

interface SpeakerViewProps {
  stage: ReactNode;
  /** Thumbs of the others. */
  strip: readonly ReactNode[];
  landscape: boolean;
}

export function SpeakerView({ stage, strip, landscape }: SpeakerViewProps) {
  // An empty strip leaves out the scroll view altogether, so the stage gets the whole space and no
  // gap remains.
  return (
    <View style={[styles.view, landscape && styles.row]}>
      <View style={styles.stage}>{stage}</View>
      {strip.length > 0 && (
        <ScrollView
          horizontal={!landscape}
          showsHorizontalScrollIndicator={false}
          showsVerticalScrollIndicator={false}
          style={landscape ? styles.column : styles.line}
          contentContainerStyle={styles.thumbs}
        >
          {strip}
        </ScrollView>
      )}
    </View>
  );
}

/**
 * A `ScrollView` grows by default and would take room from the stage; `flexGrow: 0` with a fixed
 * size stops that. The size is that of a thumb tile, so a change to `THUMB` resizes the strip too.
 */
const styles = StyleSheet.create({
  view: { flex: 1, gap: Spacing.two },
  row: { flexDirection: "row" },
  stage: { flex: 1 },
  line: { flexGrow: 0, height: THUMB.height },
  column: { flexGrow: 0, width: THUMB.width },
  thumbs: { gap: Spacing.two },
});
