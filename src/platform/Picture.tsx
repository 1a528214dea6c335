import { Image } from "expo-image";
import { StyleSheet } from "react-native";
import { cachePolicyFor } from "./cachePolicyFor";
import type { PictureProps } from "./contracts";

const FADE_MS = 120;

export function Picture({ source, recyclingKey, fit = "cover", size }: PictureProps) {
  return (
    <Image
      source={source}
      recyclingKey={recyclingKey}
      cachePolicy={cachePolicyFor(source)}
      contentFit={fit}
      transition={FADE_MS}
      style={size ?? styles.picture}
    />
  );
}

const styles = StyleSheet.create({ picture: { height: "100%", width: "100%" } });
