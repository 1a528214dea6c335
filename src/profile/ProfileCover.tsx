import { Image } from "expo-image";
import { LinearGradient } from "expo-linear-gradient";
import { StyleSheet } from "react-native";
import type { User } from "../db/peopleQueries";
import { Gradient } from "../platform/Gradient";
import { gradientForId } from "../ui/Avatar";
import { Radius } from "../ui/theme";
import { useDesktop } from "../ui/useDesktop";
import { useMediaSource } from "../ui/useMediaSource";

const FADE_MS = 250;
/** Keeps the clock of the phone readable. */
const SHADE = ["rgba(8,10,24,0.4)", "rgba(8,10,24,0)"] as const;

interface ProfileCoverProps {
  person: Pick<User, "id" | "coverBlobId">;
  height: number;
}

export function ProfileCover({ person: { id, coverBlobId }, height }: ProfileCoverProps) {
  const source = useMediaSource({ blobId: coverBlobId });
  return (
    <Gradient colors={gradientForId(id)} style={[styles.cover, useDesktop() && styles.wide, { height }]}>
      {source && (
        <Image
          source={source}
          cachePolicy="disk"
          contentFit="cover"
          transition={FADE_MS}
          style={StyleSheet.absoluteFill}
        />
      )}
      <LinearGradient colors={SHADE} style={StyleSheet.absoluteFill} />
    </Gradient>
  );
}

const styles = StyleSheet.create({
  cover: { overflow: "hidden" },
  // From edge to edge, hardly anything of a photo would be left.
  wide: {
    alignSelf: "center",
    borderBottomLeftRadius: Radius.xl,
    borderBottomRightRadius: Radius.xl,
    maxWidth: 960,
    width: "100%",
  },
});
