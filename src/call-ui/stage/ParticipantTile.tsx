/*
 * Draws one person of a call as a tile: in the grid, on the stage or as a thumb in the strip. If
 * they are in the room, it shows their camera or screen, or their face if there is no track, with
 * signs for microphone, speech, connection, pin and hand. If not, a pulsing face says what is
 * being waited for. Pin, hand and one's own id come from the stage context, so they reach a tile
 * even if its props stay the same.
 */
import { memo, type ReactNode } from "react";
import { type DimensionValue, StyleSheet, Text, View } from "react-native";
import Animated, { FadeIn, FadeOut } from "react-native-reanimated";
import { useStore } from "zustand";
import { t } from "../../foundation/i18n";
import { Avatar } from "../../ui/Avatar";
import { Icon } from "../../ui/Icon";
import { Glass } from "../../ui/layout";
import { Durations, Fonts, Radius, Spacing } from "../../ui/theme";
import { CALL_SCHEME, useCallTheme } from "../callScheme";
import { PulseRing } from "../PulseRing";
import { HandBadge } from "../signals/HandBadge";
import { qualityLabel } from "./connectionQuality";
import { PausedCover } from "./PausedCover";
import { PersonVideo } from "./PersonVideo";
import { useConnectionQuality, useIsMicrophoneOff, useIsSpeaking, useVideoPaused } from "./personFacts";
import type { RoomPerson } from "./roomPeople";
import { SignalBars } from "./SignalBars";
import { SpeakingRing } from "./SpeakingRing";
import { useStage } from "./StageContext";
import type { TileStatus } from "./scene";
import { TILE_RADIUS, TileFrame, type TileVariant } from "./TileFrame";

interface ParticipantTileProps {
  userId: string;
  /**
   * Null leads to the waiting tile, whatever the status says.
   */
  person: RoomPerson | null;
  status: TileStatus;
  displayName: string;
  avatarBlobId: string | null;
  variant: TileVariant;
  /** Shows the screen that the person shares. */
  isScreen?: boolean;
  /** How large their face is, where it isn't as usual. */
  faceSize?: number;
  maxWidth?: DimensionValue;
}

/**
 * By variant, for tiles without a `faceSize`.
 */
const FACE_SIZE = { cell: 72, stage: 120, thumb: 44 };

/** One person of a call. It is drawn again only when something about them has changed. */
export const ParticipantTile = memo(function ParticipantTile(props: ParticipantTileProps) {
  // Two components, since the live one calls hooks that need a participant. When somebody arrives,
  // the waiting tile is unmounted and a live one starts afresh. Passing `person` once more tells
  // the type checker that it isn't null.
  return props.person ? <LiveTile {...props} person={props.person} /> : <WaitingTile {...props} />;
});

function LiveTile({ person, ...tile }: ParticipantTileProps & { person: RoomPerson }) {
  const { userId, displayName, avatarBlobId, variant, isScreen = false, faceSize, maxWidth } = tile;
  const theme = useCallTheme();
  const { meId, view } = useStage();
  const { participant } = person;
  const isSpeaking = useIsSpeaking(participant);
  const isMuted = useIsMicrophoneOff(participant);
  const quality = useConnectionQuality(participant);
  // Null or undefined puts the face in place of the picture, for a screen as well.
  const track = isScreen ? person.screen : person.camera;
  const isPaused = useVideoPaused(participant, track);
  // Pin and hand belong to the person, so the tile of their screen shows neither.
  const isPinned = useStore(view.store, ({ pinnedId }) => !isScreen && pinnedId === userId);
  // The hook has to stand before the `&&`. The other way round, it would be skipped for a screen,
  // and the order of hooks could change between draws.
  const isHandUp = useIsHandUp(userId) && !isScreen;

  const isMe = userId === meId;
  const name = isMe ? t("You") : displayName;
  const title = isScreen ? t("{name}'s screen", { name }) : name;
  const isThumb = variant === "thumb";
  const size = faceSize ?? FACE_SIZE[variant];
  // A function, because the size differs: over a paused video, a thumb has a face of 36 and not
  // the usual one.
  const face = (diameter: number) => (
    <Avatar id={userId} name={displayName} avatarBlobId={avatarBlobId} size={diameter} />
  );
  // What doesn't apply is false or empty and is filtered out before joining. Somebody muted with a
  // hand up reads as name, "microphone off", "hand raised". A paused video is told only if there
  // is a track.
  const label = [
    title,
    isMuted && t("microphone off"),
    isSpeaking && t("speaking"),
    qualityLabel(quality)?.toLowerCase(),
    isHandUp && t("hand raised"),
    isPinned && t("Pinned").toLowerCase(),
    track && isPaused && t("video paused"),
  ];
  // Later children lie above earlier ones: the paused cover over the video, the outline over both,
  // then the pill and the badge. A screen is fitted in whole, while a camera fills the tile and
  // may lose its edges. Neither one's own tile nor a screen can be pinned.
  return (
    <TileFrame
      {...{ userId, name, variant, maxWidth }}
      label={label.filter(Boolean).join(", ")}
      canPin={!isMe && !isScreen}
    >
      {track ? (
        <PersonVideo {...{ person, track }} fit={isScreen ? "contain" : "cover"} />
      ) : (
        <View style={styles.middle}>
          <SpeakingRing {...{ participant, size }}>{face(size)}</SpeakingRing>
        </View>
      )}
      {track && isPaused && <PausedCover compact={isThumb}>{face(isThumb ? 36 : size)}</PausedCover>}
      {isSpeaking && (
        <Animated.View
          entering={FadeIn.duration(Durations.fast)}
          exiting={FadeOut.duration(Durations.base)}
          style={[
            StyleSheet.absoluteFill,
            styles.outline,
            { borderColor: theme.accent, borderRadius: TILE_RADIUS[variant] },
          ]}
        />
      )}
      <NamePill isThumb={isThumb}>
        {isMuted && <Icon name="mic-off" size={12} color={theme.danger} />}
        {isScreen && <Icon name="phone-portrait-outline" size={12} color="#FFFFFF" />}
        <PillText isThumb={isThumb} text={isThumb && !isScreen ? name.split(" ", 1)[0]! : title} />
        {isPinned && <Icon name="pin" size={12} color="#FFFFFF" />}
        <SignalBars quality={quality} />
      </NamePill>
      {isHandUp && <HandBadge small={isThumb} />}
    </TileFrame>
  );
}

function WaitingTile({
  userId,
  status,
  displayName,
  avatarBlobId,
  variant,
  faceSize,
  maxWidth,
}: ParticipantTileProps) {
  const theme = useCallTheme();
  const { meId } = useStage();
  const isThumb = variant === "thumb";
  const size = faceSize ?? FACE_SIZE[variant];
  const name = userId === meId ? t("You") : displayName;
  // A status without words of its own reads as connecting here, so the pill isn't left without a
  // state.
  const state = waitingText(status) ?? t("Connecting…");
  const isHandUp = useIsHandUp(userId);
  // The label drops the ellipsis, so "Ringing…" is read as "Ringing". A thumb shows just the
  // state, and there the name is found in the label alone.
  return (
    <TileFrame
      {...{ userId, name, variant, maxWidth }}
      label={`${name}, ${state.replace("…", "")}`}
      canPin={userId !== meId}
    >
      <View style={styles.middle}>
        <PulseRing active color={theme.accent} size={size}>
          <Avatar id={userId} name={displayName} avatarBlobId={avatarBlobId} size={size} />
        </PulseRing>
      </View>
      <NamePill isThumb={isThumb}>
        <PillText isThumb={isThumb} text={isThumb ? state : `${name} · ${state}`} />
      </NamePill>
      {isHandUp && <HandBadge small={isThumb} />}
    </TileFrame>
  );
}

/** Null for somebody who is there. */
export function waitingText(status: TileStatus): string | null {
  // The hero takes the null as a reason to leave out its caption; the waiting tile puts
  // "Connecting…" in its place.
  if (status === "ringing") return t("Ringing…");
  if (status === "calling") return t("Calling…");
  return status === "connecting" ? t("Connecting…") : null;
}

/**
 * Reduces the hands to one boolean, so a tile isn't drawn again for the hand of somebody else.
 * Waiting tiles use it too.
 */
function useIsHandUp(userId: string): boolean {
  const { signals } = useStage();
  return useStore(signals.store, ({ hands }) => hands.has(userId));
}

/**
 * The outer view spans the tile between its insets and gives the glass a width to shrink within;
 * the glass itself is as wide as what it holds.
 */
function NamePill({ isThumb, children }: { isThumb: boolean; children: ReactNode }) {
  const inset = isThumb ? Spacing.one : Spacing.two;
  return (
    <View style={[styles.pillPlace, { bottom: inset, left: inset, right: inset }]}>
      <Glass scheme={CALL_SCHEME} style={styles.pill}>
        {children}
      </Glass>
    </View>
  );
}

/**
 * The small style comes second, so its size and line height win over those of the usual one.
 */
function PillText({ text, isThumb }: { text: string; isThumb: boolean }) {
  return (
    <Text numberOfLines={1} style={[styles.name, isThumb && styles.smallName]}>
      {text}
    </Text>
  );
}

/**
 * Both the pill and the name may shrink, so in a narrow tile a long name is cut to one line and
 * the icons beside it keep their place. In a wide tile, the name ends at 160.
 */
const styles = StyleSheet.create({
  middle: { alignItems: "center", flex: 1, justifyContent: "center" },
  outline: { borderWidth: 3, pointerEvents: "none" },
  pillPlace: { flexDirection: "row", position: "absolute" },
  pill: {
    alignItems: "center",
    borderRadius: Radius.pill,
    flexDirection: "row",
    flexShrink: 1,
    gap: 5,
    paddingHorizontal: Spacing.two,
    paddingVertical: 3,
  },
  name: {
    color: "#FFFFFF",
    flexShrink: 1,
    fontFamily: Fonts.medium,
    fontSize: 13,
    lineHeight: 18,
    maxWidth: 160,
  },
  smallName: { fontSize: 11, lineHeight: 14 },
});
