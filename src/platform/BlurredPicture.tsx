/*
 * Fills its parent with a heavily blurred picture, cropped to cover, and takes the cache policy
 * that fits the source.
 */
import { Image } from "expo-image";
import { StyleSheet } from "react-native";
import { cachePolicyFor } from "./cachePolicyFor";
import type { BlurredPictureProps } from "./contracts";

export function BlurredPicture({ source }: BlurredPictureProps) {
  return (
    <Image
      source={source}
      blurRadius={40}
      contentFit="cover"
      cachePolicy={cachePolicyFor(source)}
      style={StyleSheet.absoluteFill}
    />
  );
}
