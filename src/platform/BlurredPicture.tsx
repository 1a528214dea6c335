import { Image } from "expo-image";
import { StyleSheet } from "react-native";
import type { BlurredPictureProps } from "./contracts";

export function BlurredPicture({ uri }: BlurredPictureProps) {
  return (
    <Image
      source={uri}
      blurRadius={40}
      contentFit="cover"
      cachePolicy="memory"
      style={StyleSheet.absoluteFill}
    />
  );
}
