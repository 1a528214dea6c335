/*
 * Turns the pictures of a scene into what is seen: one that fills the window, one in the small
 * window, and a caption for a shared screen. `trackOf` finds the video track of a picture; the
 * large one can't do without it, while the small one falls back to an avatar. A paused track stays
 * mounted and gets a cover with the face on it. Taps and touches go to the `view` of the stage
 * context, which holds what they change.
 */
import { StyleSheet, Text, View } from "react-native";
import Animated, { FadeIn, FadeOut } from "react-native-reanimated";
import { t } from "../../foundation/i18n";
import { Avatar } from "../../ui/Avatar";
import { Icon } from "../../ui/Icon";
import { Durations, Fonts, Radius } from "../../ui/theme";
import { useCallTheme } from "../callScheme";
import { SelfView } from "../self-view/SelfView";
import type { Bounds, Corner, Size } from "../self-view/selfViewGeometry";
import { MainVideo } from "./MainVideo";
import { PausedCover } from "./PausedCover";
import { PersonVideo } from "./PersonVideo";
import { useVideoPaused } from "./personFacts";
import { SpeakingRing } from "./SpeakingRing";
import { useStage } from "./StageContext";
import { type Picture, trackOf } from "./scene";

interface Face {
  displayName: string;
  avatarBlobId: string | null;
}

/** The picture behind everything. */
export function Backdrop({ picture, face }: { picture: Picture; face: Face }) {
  const { meId, view } = useStage();
  // Both assertions rest on `sceneOf`, which makes a backdrop only of somebody whose camera or
  // screen track is there. A picture without a track must go to `Inset`, which can draw a face.
  const person = picture.of.person!;
  const track = trackOf(picture)!;
  const isPaused = useVideoPaused(person.participant, track);
  // The key is the track's `sid`, so another track mounts a new `MainVideo` and takes over no
  // state from the one before.
  return (
    <MainVideo
      key={track.sid}
      {...{ person, track }}
      fit={picture.isScreen ? "contain" : "cover"}
      label={labelOf(picture, face, meId)}
      cover={
        isPaused && (
          <PausedCover>
            <Avatar id={person.id} name={face.displayName} avatarBlobId={face.avatarBlobId} size={120} />
          </PausedCover>
        )
      }
      onTap={view.toggleControls}
    />
  );
}

interface InsetProps {
  picture: Picture;
  face: Face;
  /**
   * When false, the window has neither a tap action nor a label for one.
   */
  canSwap: boolean;
  bounds: Bounds;
  screen: Size;
  landscape: boolean;
  initialCorner: Corner;
}

/** The small window. It shows one's own picture, or the other person's after the two were swapped. */
export function Inset({ picture, face, canSwap, ...place }: InsetProps) {
  const { meId, view } = useStage();
  // After a swap the other person is in the window, so the words follow the picture and not the
  // place: "Show your video" for one's own, "Show Ben's video" for Ben's.
  const isMine = picture.of.userId === meId;
  const label = labelOf(picture, face, meId);
  return (
    <SelfView
      {...place}
      label={label}
      tabLabel={t("Show {value}", { value: isMine ? t("your video") : label })}
      onTap={canSwap ? view.swap : undefined}
      tapLabel={canSwap ? t("Swap the videos") : undefined}
      onTouch={view.wake}
    >
      <InsetPicture {...{ picture, face }} />
    </SelfView>
  );
}

/**
 * Draws one of three things. Somebody who isn't in the media room yet gets a bare avatar, as there
 * is no participant whose speech could be followed. Somebody there without a track gets the avatar
 * in a speaking ring. With a track it is the video, and a cover over it while that is paused.
 */
function InsetPicture({ picture, face }: { picture: Picture; face: Face }) {
  const theme = useCallTheme();
  const { userId, person } = picture.of;
  const track = trackOf(picture);
  const avatar = (size: number) => (
    <Avatar id={userId} name={face.displayName} avatarBlobId={face.avatarBlobId} size={size} />
  );
  if (!person || !track) {
    return (
      <View style={[styles.middle, { backgroundColor: theme.surface }]}>
        {person ? (
          <SpeakingRing participant={person.participant} size={56}>
            {avatar(56)}
          </SpeakingRing>
        ) : (
          avatar(56)
        )}
      </View>
    );
  }
  return (
    <>
      <PersonVideo {...{ person, track }} fit={picture.isScreen ? "contain" : "cover"} zOrder={1} />
      <PausedInset {...{ person, track }}>{avatar(40)}</PausedInset>
    </>
  );
}

type PausedInsetProps = Pick<Parameters<typeof PersonVideo>[0], "person" | "track"> & {
  children: React.ReactNode;
};

/**
 * A component of its own because `useVideoPaused` is a hook: `InsetPicture` returns early without
 * a track, and a hook called after that return would break the order of hooks between renders.
 */
function PausedInset({ person, track, children }: PausedInsetProps) {
  return useVideoPaused(person.participant, track) ? <PausedCover compact>{children}</PausedCover> : null;
}

/** Over a screen that fills the window: whose it is. */
export function ScreenCaption({ name }: { name: string }) {
  // Shows only the first word of the name: "Ana Maria" gives "Ana's screen". The assertion holds
  // for an empty name too, since `split` with a separator still returns one element.
  return (
    <Animated.View
      entering={FadeIn.duration(Durations.fast)}
      exiting={FadeOut.duration(Durations.fast)}
      style={styles.caption}
    >
      <Icon name="phone-portrait-outline" size={12} color="#FFFFFF" />
      <Text numberOfLines={1} style={styles.captionText}>
        {t("{value}'s screen", { value: name.split(" ", 1)[0]! })}
      </Text>
    </Animated.View>
  );
}

/**
 * Oneself is tested before the screen. `sceneOf` looks for a shared screen only among the others,
 * so one's own picture is the camera and "Your video" fits.
 */
function labelOf({ of, isScreen }: Picture, { displayName: name }: Face, meId: string): string {
  if (of.userId === meId) return t("Your video");
  return isScreen ? t("{name}'s screen", { name }) : t("{name}'s video", { name });
}

const styles = StyleSheet.create({
  middle: { alignItems: "center", flex: 1, justifyContent: "center" },
  caption: {
    alignItems: "center",
    alignSelf: "flex-start",
    backgroundColor: "rgba(17,23,40,0.85)",
    borderRadius: Radius.pill,
    flexDirection: "row",
    gap: 5,
    paddingHorizontal: 10,
    paddingVertical: 5,
    pointerEvents: "none",
  },
  captionText: { color: "#FFFFFF", flexShrink: 1, fontFamily: Fonts.medium, fontSize: 13 },
});
