/*
 * Draws what fills one page of the composer: a photo, a video or the chip that marks view once.
 * Photos show whatever picture the draft has to offer, with a spinner while an edit is being
 * rendered. Videos are a still image until their page is active and a real player from then on.
 */
import { useMemo } from "react";
import { StyleSheet, Text, View } from "react-native";
import { t } from "../../foundation/i18n";
import { isEdited } from "../../media-pipeline/photoEdit";
import { Video } from "../../platform/Video";
import { DurationTag } from "../../ui/DurationTag";
import { OnceMark } from "../../ui/OnceMark";
import { PlayBadge } from "../../ui/PlayBadge";
import { Spinner } from "../../ui/Spinner";
import { Fonts, Radius, Spacing } from "../../ui/theme";
import { OnBlack } from "../EditorFrame";
import { DraftPicture } from "./DraftPicture";
import { currentRender, type PhotoDraft, shownPhoto, type VideoDraft } from "./drafts";

export function PhotoPage({ draft, label }: { draft: PhotoDraft; label: string }) {
  const { uri } = shownPhoto(draft);
  // True between an edit and its picture: after a turn to 90 degrees, for example, until the
  // render for that edit is there. An unedited photo needs no render and never gets the spinner.
  const isComing = isEdited(draft.edit) && !currentRender(draft);
  return (
    <View accessible accessibilityRole="image" accessibilityLabel={label} style={styles.page}>
      <DraftPicture uri={uri} />
      {isComing && <Spinner color={OnBlack.ink} size="large" style={StyleSheet.absoluteFill} />}
    </View>
  );
}

interface VideoPageProps {
  draft: VideoDraft;
  /** Only the page in sight has a player. */
  active: boolean;
  label: string;
}

/**
 * The key gives each file a player of its own, so nothing of the last video carries over. The
 * duration is tested with a ternary because a length of 0 behind && would be rendered as a bare
 * number, which React Native refuses outside a Text.
 */
export function VideoPage({ draft: { picked }, active, label }: VideoPageProps) {
  if (active) return <ComposeVideo key={picked.uri} uri={picked.uri} />;
  return (
    <View accessible accessibilityRole="image" accessibilityLabel={label} style={styles.page}>
      {picked.thumbUri && <DraftPicture uri={picked.thumbUri} />}
      <PlayBadge />
      {picked.durationMs ? <DurationTag ms={picked.durationMs} /> : null}
    </View>
  );
}

function ComposeVideo({ uri }: { uri: string }) {
  // Keeps the same source object between renders, so that the player isn't handed a new one while
  // the uri is unchanged.
  const source = useMemo(() => ({ uri }), [uri]);
  return <Video source={source} isPlaying={false} hasControls style={styles.page} />;
}

/** Lies over a page that can be opened one time. */
export function OnceChip() {
  // The line spans the page's width to center the chip, and takes no touches, so swipes and taps
  // reach the page beneath.
  return (
    <View style={styles.chipLine}>
      <View style={styles.chip}>
        <OnceMark size={16} color={OnBlack.ink} />
        <Text style={styles.chipLabel}>{t("View once")}</Text>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  chipLine: {
    alignItems: "center",
    left: 0,
    pointerEvents: "none",
    position: "absolute",
    right: 0,
    top: Spacing.three,
  },
  chip: {
    alignItems: "center",
    backgroundColor: "rgba(10,14,26,0.7)",
    borderRadius: Radius.pill,
    flexDirection: "row",
    gap: Spacing.two,
    paddingHorizontal: 12,
    paddingVertical: 6,
  },
  chipLabel: { color: OnBlack.ink, fontFamily: Fonts.medium, fontSize: 13 },
});
