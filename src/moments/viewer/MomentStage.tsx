/*
 * Draws one moment as a full-screen layer, as a picture if it has a blobId and otherwise as words
 * on a gradient. The role decides how high the layer lies and whether it fades in, while the
 * content loads the same way in each role. That is how a moment can be ready before its turn. Once
 * there is something to see, or loading has failed, the content reports the moment's id through
 * onReady.
 */
import { Image } from "expo-image";
import { useEffect, useEffectEvent, useMemo } from "react";
import { StyleSheet, type TextStyle, View } from "react-native";
import Animated, { useAnimatedStyle, useSharedValue, withTiming } from "react-native-reanimated";
import { useOpened } from "../../bubbles/useOpened";
import { t } from "../../foundation/i18n";
import { BlurredPicture } from "../../platform/BlurredPicture";
import { cachePolicyFor } from "../../platform/cachePolicyFor";
import { Gradient } from "../../platform/Gradient";
import { PLAYERS_SEND_HEADERS } from "../../platform/Video";
import { Fitted } from "../../ui/Fitted";
import { Spinner } from "../../ui/Spinner";
import { ThemedText } from "../../ui/Text";
import { Fonts, Spacing } from "../../ui/theme";
import { useMediaSource } from "../../ui/useMediaSource";
import { backgroundOf, LARGEST_WORDS, momentTextSize } from "../backgrounds";
import type { ShownMoment } from "../shownMoments";

/** "before" lies under the one that is fading in, "ahead" waits to be next. */
export type StageRole = "before" | "current" | "ahead";

interface MomentStageProps {
  moment: ShownMoment;
  role: StageRole;
  /** There is something to see, or it is known that nothing will come. */
  onReady: (momentId: string) => void;
}

const FADE_MS = 200;
/** Too little to be seen, but browsers prepare only the pictures that they draw. */
const FAINT = 0.004;
/**
 * The one ahead lies on top, but at FAINT it can't be noticed there.
 */
const HEIGHTS: Record<StageRole, number> = { before: 0, current: 1, ahead: 2 };

/** A moment over the whole screen. It is made ready while the one before is still shown. */
export function MomentStage({ moment, role, onReady }: MomentStageProps) {
  const opacity = useSharedValue(FAINT);
  useEffect(() => {
    // Nothing is done for "before": it keeps the opacity it has reached, so that the next one
    // fades in over a picture and not over an empty screen.
    if (role === "ahead") opacity.value = FAINT;
    else if (role === "current") {
      // Back to the start first, because a stage that was "before" can become current again and
      // would still be at 1, with nothing left to fade.
      opacity.value = FAINT;
      opacity.value = withTiming(1, { duration: FADE_MS });
    }
  }, [role, opacity]);
  const fading = useAnimatedStyle(() => ({ opacity: opacity.value }));
  return (
    <Animated.View
      aria-hidden={role !== "current"}
      style={[StyleSheet.absoluteFill, styles.stage, { zIndex: HEIGHTS[role] }, fading]}
    >
      {moment.blobId ? (
        <PictureStage moment={moment} onReady={onReady} />
      ) : (
        <WordsStage moment={moment} onReady={onReady} />
      )}
    </Animated.View>
  );
}

/**
 * The role is held back, so the contents can't tell whether they are in front.
 */
type ContentProps = Omit<MomentStageProps, "role">;

/**
 * Without text, a sealed moment says that it is waiting. One that isn't sealed shows nothing, as
 * false draws nothing.
 */
function WordsStage({ moment: { id, background, text, sealed }, onReady }: ContentProps) {
  // Words need no loading, so they are ready from the first effect on.
  useReady(id, true, onReady);
  const fontSize = momentTextSize(text ?? "");
  return (
    <Gradient colors={backgroundOf(background)} style={styles.fill}>
      <View style={styles.page}>
        <Fitted>
          <ThemedText
            maxFontSizeMultiplier={LARGEST_WORDS}
            style={[styles.words, { fontSize, lineHeight: Math.round(fontSize * 1.3) }]}
          >
            {text ?? (sealed && t("Waiting for this message"))}
          </ThemedText>
        </Fitted>
      </View>
    </Gradient>
  );
}

function PictureStage({ moment, onReady }: ContentProps) {
  const { id, blobId, picture, sealed, caption } = moment;
  // MomentStage comes here only with a blobId, which is why the assertion holds. The memo keeps
  // the same object from one render to the next while the blobId stays.
  const plain = useMemo(() => ({ blobId: blobId!, mime: "image/jpeg" }), [blobId]);
  // A browser's image view can't ask the service by itself.
  const opened = useOpened(sealed ? picture : PLAYERS_SEND_HEADERS ? null : plain);
  // A sealed picture arrives as the localUri that useOpened made. One that isn't sealed is asked
  // for by its blobId where players send headers, and goes through useOpened as well where they
  // don't.
  const source = useMediaSource({
    blobId: !sealed && PLAYERS_SEND_HEADERS ? blobId : null,
    localUri: opened.uri,
  });
  // A sealed moment without a picture names no file to open, so it has failed from the start and
  // would otherwise show the spinner for good.
  const hasFailed = opened.failed || (sealed && !picture);
  // Failure counts as ready too, or whoever waits for this moment would wait forever.
  useReady(id, hasFailed, onReady);

  const opacity = useSharedValue(0);
  const appearing = useAnimatedStyle(() => ({ opacity: opacity.value }));
  // Runs after an error as well as after loading, so an image that can't be drawn still reports
  // ready. Until then the blurred picture stays hidden along with the sharp one.
  const show = () => {
    opacity.value = withTiming(1, { duration: FADE_MS });
    onReady(id);
  };
  if (!source) return <Waiting hasFailed={hasFailed} />;
  return (
    <Animated.View style={[styles.fill, appearing]}>
      <BlurredPicture source={source} />
      <View style={[StyleSheet.absoluteFill, styles.dim]} />
      <Image
        source={source}
        accessibilityLabel={caption || t("Photo")}
        contentFit="contain"
        cachePolicy={cachePolicyFor(source)}
        onLoad={show}
        onError={show}
        style={StyleSheet.absoluteFill}
      />
    </Animated.View>
  );
}

/**
 * The live region lets a screen reader announce the change from spinner to notice.
 */
function Waiting({ hasFailed }: { hasFailed: boolean }) {
  return (
    <View accessibilityLiveRegion="polite" style={[styles.fill, styles.middle]}>
      {hasFailed ? (
        <ThemedText style={styles.notice}>{t("This picture could not be opened")}</ThemedText>
      ) : (
        <Spinner color="#FFFFFF" accessibilityLabel={t("Opening the picture")} />
      )}
    </View>
  );
}

/**
 * Tells once when isReady turns true, and again for another momentId. A new onReady function alone
 * doesn't make it tell again.
 */
function useReady(momentId: string, isReady: boolean, onReady: (momentId: string) => void) {
  const tell = useEffectEvent(onReady);
  useEffect(() => {
    if (isReady) tell(momentId);
  }, [momentId, isReady]);
}

const styles = StyleSheet.create({
  stage: { backgroundColor: "#000000", overflow: "hidden", pointerEvents: "none" },
  fill: { flex: 1 },
  middle: { alignItems: "center", flexGrow: 1, justifyContent: "center", padding: Spacing.four },
  /** Clear of what stands at both ends. */
  page: { flex: 1, paddingBottom: 140, paddingTop: 96 },
  words: {
    color: "#FFFFFF",
    fontFamily: Fonts.display,
    textAlign: "center",
    textWrap: "balance",
  } as TextStyle,
  dim: { backgroundColor: "rgba(0,0,0,0.35)" },
  notice: { color: "#FFFFFF", textAlign: "center" },
});
