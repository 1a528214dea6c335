/*
 * Draws the round pictures of people and chats. Avatar asks useMediaSource for a picture and hands
 * it to Photo; without one, or once it has failed to load, a gradient disc with initials takes its
 * place. GroupAvatar arranges up to three Avatars in one square, and NoteAvatar puts a bookmark on
 * the same kind of disc. Ring, presence dot and letters are worked out from the size given, so a
 * caller sets only that.
 */
import { Image, type ImageSource } from "expo-image";
import { type ReactNode, useState } from "react";
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from "react-native";
import { Gradient } from "../platform/Gradient";
import { initials, placeOf } from "./avatarLook";
import type { Color } from "./colors";
import { Icon } from "./Icon";
import { AVATAR_GRADIENTS, Fonts, useTheme } from "./theme";
import { useMediaSource } from "./useMediaSource";

export { initials };

interface AvatarProps {
  /** Of the person or chat. */
  id: string;
  name: string;
  size?: number;
  avatarBlobId?: string | null;
  /** A picture on this phone, shown in place of the blob. */
  localUri?: string | null;
  /**
   * Lies outside the size and takes no room in the layout. At size 44 a gradient disc of 50 lies
   * under a background disc of 46, which leaves a coloured band of 2 and a gap of 1 around the
   * picture.
   */
  ring?: boolean;
  presence?: "online" | "typing" | null;
  style?: StyleProp<ViewStyle>;
}

const DEFAULT_SIZE = 44;
/** Decoded for each avatar, so no larger than a blur needs. */
const PLACEHOLDER = { blurhash: "L6PZfSi_.AyE_3t7t7R**0o#DgR4", width: 8, height: 8 };
const FADE_MS = 200;

/** Screen readers pass it over: the name stands beside it, or on the control around it. */
export function Avatar({
  id,
  name,
  size = DEFAULT_SIZE,
  avatarBlobId,
  localUri,
  ring = false,
  presence,
  style,
}: AvatarProps) {
  const theme = useTheme();
  const source = useMediaSource({ blobId: avatarBlobId, localUri, thumb: true });
  // Keeps the source that failed, not a mere flag. As soon as useMediaSource returns another
  // object the comparison below no longer matches, and the new picture gets its own try without
  // any reset.
  const [broken, setBroken] = useState<ImageSource | null>(null);
  return (
    <View aria-hidden style={[{ width: size, height: size }, style]}>
      {ring && (
        <>
          <Disc size={size + 6} offset={-3} colors={[theme.gradientStart, theme.gradientEnd]} />
          <View style={[circle(size + 2), styles.behind, { backgroundColor: theme.background }]} />
        </>
      )}
      {source && source !== broken ? (
        <Photo
          size={size}
          source={source}
          recyclingKey={avatarBlobId ?? localUri ?? id}
          onError={() => setBroken(source)}
        />
      ) : (
        <Disc size={size} colors={gradientForId(id)}>
          <Text allowFontScaling={false} style={[styles.initials, { fontSize: size * 0.38 }]}>
            {initials(name)}
          </Text>
        </Disc>
      )}
      {presence && (
        <PresenceDot avatarSize={size} color={presence === "typing" ? theme.accent : theme.online} />
      )}
    </View>
  );
}

interface GroupAvatarProps {
  /**
   * Used as React keys, so no id may come twice among the first three.
   */
  ids: string[];
  /** In the order of the ids, as the pictures. */
  names: string[];
  size?: number;
  avatarBlobIds?: (string | null | undefined)[];
}

/** For a chat without a picture of its own: the faces of up to three members. */
export function GroupAvatar({ ids, names, size = DEFAULT_SIZE, avatarBlobIds = [] }: GroupAvatarProps) {
  const shown = ids.slice(0, 3);
  const faceSize = shown.length > 1 ? size * 0.62 : size;
  // What a face leaves free, shared out as steps to the right, while every second face drops to
  // the bottom. At size 44 with three ids a face is 27.28 and the room 16.72, so left is 0, 8.36
  // and 16.72, and top is 0, 16.72 and 0. A single face fills the square; there Math.max keeps the
  // division from being by zero.
  const room = size - faceSize;
  return (
    <View style={{ width: size, height: size }}>
      {shown.map((id, index) => (
        <Avatar
          key={id}
          id={id}
          name={names[index] ?? "?"}
          size={faceSize}
          avatarBlobId={avatarBlobIds[index]}
          style={{
            position: "absolute",
            left: (index * room) / Math.max(1, shown.length - 1),
            top: index % 2 === 0 ? 0 : room,
          }}
        />
      ))}
    </View>
  );
}

/** Of the chat with oneself. */
export function NoteAvatar({ size = DEFAULT_SIZE }: { size?: number }) {
  const theme = useTheme();
  return (
    <Disc size={size} colors={[theme.gradientStart, theme.gradientEnd]}>
      <Icon name="bookmark" size={Math.round(size * 0.44)} color="#FFFFFF" />
    </Disc>
  );
}

/** The colours of a person or chat without a picture. */
export function gradientForId(id: string): readonly [Color, Color] {
  // The name plays no part, so renaming someone leaves the colours alone. The number of gradients
  // does: adding or removing one can give existing ids another pair.
  return AVATAR_GRADIENTS[placeOf(id, AVATAR_GRADIENTS.length)];
}

interface PhotoProps {
  size: number;
  source: ImageSource;
  /**
   * When this changes, expo-image drops the old picture at once, so a view reused in a list does
   * not show one person's face for another while loading.
   */
  recyclingKey: string;
  onError: () => void;
}

function Photo({ size, ...image }: PhotoProps) {
  const theme = useTheme();
  return (
    <Image
      {...image}
      placeholder={PLACEHOLDER}
      placeholderContentFit="cover"
      contentFit="cover"
      cachePolicy="disk"
      transition={FADE_MS}
      style={[circle(size), { backgroundColor: theme.surfaceRaised }]}
    />
  );
}

interface DiscProps {
  size: number;
  colors: readonly [Color, Color];
  offset?: number;
  children?: ReactNode;
}

/**
 * With an offset, even 0, the disc is taken out of the layout and placed absolutely; without one
 * it stays in the flow. Hence the comparison with undefined.
 */
function Disc({ size, colors, offset, children }: DiscProps) {
  return (
    <Gradient
      colors={colors}
      style={[
        styles.disc,
        circle(size),
        offset !== undefined && { position: "absolute", left: offset, top: offset },
      ]}
    >
      {children}
    </Gradient>
  );
}

function PresenceDot({ avatarSize, color }: { avatarSize: number; color: Color }) {
  const theme = useTheme();
  // An avatar of 44 gets a dot of 11; one of 24 would get 6 and is raised to 8. The border of 2
  // lies within this size, so at 8 a core of 4 still shows the colour.
  const size = Math.max(8, Math.round(avatarSize * 0.26));
  return (
    <View
      style={[circle(size), styles.presence, { backgroundColor: color, borderColor: theme.background }]}
    />
  );
}

function circle(size: number) {
  return { width: size, height: size, borderRadius: size / 2 };
}

const styles = StyleSheet.create({
  disc: { alignItems: "center", justifyContent: "center", overflow: "hidden" },
  behind: { position: "absolute", left: -1, top: -1 },
  initials: { color: "#FFFFFF", fontFamily: Fonts.bold, letterSpacing: 0.5 },
  presence: { borderWidth: 2, bottom: -1, position: "absolute", right: -1 },
});
