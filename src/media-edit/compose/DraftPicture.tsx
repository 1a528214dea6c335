import { Image } from "expo-image";
import { StyleSheet, View } from "react-native";

interface DraftPictureProps {
  uri: string;
  /** Cut to its area, in place of seen whole. */
  covers?: boolean;
}

const FADE_MS = 120;

/** Fills its area. Screen readers pass it over: what stands around it has the words. */
export function DraftPicture({ uri, covers = false }: DraftPictureProps) {
  return (
    <View aria-hidden style={styles.fill}>
      <Image
        source={uri}
        // On disk would be one more copy, which nobody deletes.
        cachePolicy="memory"
        contentFit={covers ? "cover" : "contain"}
        transition={covers ? null : FADE_MS}
        style={styles.fill}
      />
    </View>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
