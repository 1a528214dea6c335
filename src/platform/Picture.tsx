import { Image } from "expo-image";
import { StyleSheet } from "react-native";
import { cachePolicyFor } from "../bubbles/cachePolicyFor";
import type { PictureProps } from "./contracts";

const FADE_MS = 120;

export function Picture({ source, recyclingKey }: PictureProps) {
  return (
    <Image
      source={source}
      recyclingKey={recyclingKey}
      cachePolicy={cachePolicyFor(source)}
      contentFit="cover"
      transition={FADE_MS}
      style={styles.picture}
    />
  );
}

const styles = StyleSheet.create({ picture: { height: "100%", width: "100%" } });
