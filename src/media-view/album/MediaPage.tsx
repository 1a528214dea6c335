/*
 * Shows one page of an album: a notice, a photo to zoom, a playing video or a video's still.
 * MediaPage only counts the attempts, and Attempt holds all that belongs to one try, from the item
 * it read to whether its file turned out broken. Whether the page is active decides if a video
 * gets a player and if a photo's zoom is reported to the pager.
 */
import { Image } from "expo-image";
import { useIsFocused } from "expo-router/react-navigation";
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { useMediaFile } from "../../bubbles/useMediaFile";
import { useThumbSource } from "../../bubbles/useThumbSource";
import type { StoredAttachment } from "../../db/contentMedia";
import { t } from "../../foundation/i18n";
import type { Album } from "../../media-pipeline/findAlbum";
import { cachePolicyFor } from "../../platform/cachePolicyFor";
import type { VideoProps } from "../../platform/contracts";
import { Video } from "../../platform/Video";
import { PlayBadge } from "../../ui/PlayBadge";
import { useLeavePage } from "../../ui/useLeavePage";
import { usePauseWhenHidden } from "../../voice/useSound";
import { Notice, Waiting } from "../Notice";
import { ZoomableImage } from "../ZoomableImage";

interface MediaPageProps {
  /** As its message has it now. */
  read: () => Album["items"][number];
  label: string;
  active: boolean;
  onZoomChange: (isZoomed: boolean) => void;
}

/** Mount only the page in sight and those beside it: each one loads its file. */
export function MediaPage(props: MediaPageProps) {
  const [attempt, setAttempt] = useState(0);
  // The new key throws away the old Attempt with its state. A retry therefore reads the item
  // afresh, forgets isBroken and begins to load again.
  return <Attempt key={attempt} {...props} onRetry={() => setAttempt(attempt + 1)} />;
}

function Attempt({ read, label, active, onZoomChange, onRetry }: MediaPageProps & { onRetry: () => void }) {
  // Not again while it is looked at: what is shown must not go from under the person's eyes.
  const [item] = useState(read);
  const { source, isSealed, hasFailed } = useMediaFile(item);
  const [isBroken, setBroken] = useState(false);
  const { bottom } = useSafeAreaInsets();
  const leave = useLeavePage();
  const isVideo = item.kind === "video";

  // isBroken is set by the picture or the player, so after a source was there. Both failures end
  // in the same notice with a retry.
  if (hasFailed || isBroken) {
    const text = isVideo ? t("This video could not be opened.") : t("This photo could not be opened.");
    return <Notice icon="alert-circle-outline" text={text} onRetry={onRetry} />;
  }
  // Failures have returned above, so a missing source means here that the file is still on its
  // way.
  if (!source) return <Waiting text={isSealed ? t("Decrypting…") : t("Loading…")} />;
  if (!isVideo) {
    return (
      <ZoomableImage
        source={source}
        label={label}
        onZoomChange={active ? onZoomChange : undefined}
        onPullDown={leave}
        onError={() => {
          // The notice replaces the picture, which then can't report the end of its zoom. Without
          // the false below, the pager would stay held.
          setBroken(true);
          onZoomChange(false); // fingers may have begun to zoom it
        }}
      />
    );
  }
  // Turning away from a video unmounts its player, and turning back mounts a new one that wants to
  // play again.
  if (!active) return <VideoStill attachment={item.attachment} label={label} />;
  return (
    <VideoInFront
      source={source}
      onError={() => setBroken(true)}
      style={[styles.fill, { marginBottom: bottom }]}
    />
  );
}

/** Plays at once, but not on under a call or another page. */
function VideoInFront(video: Pick<VideoProps, "source" | "onError" | "style">) {
  const isInFront = useIsFocused();
  const [isWanted, setWanted] = useState(true);
  usePauseWhenHidden(() => setWanted(false));
  // The player's own controls change what it does. onPlaying carries that back into isWanted, or
  // the next render would still ask for the old state.
  return <Video {...video} isPlaying={isWanted && isInFront} hasControls onPlaying={setWanted} />;
}

function VideoStill({ attachment, label }: { attachment: StoredAttachment; label: string }) {
  const { source } = useThumbSource(attachment);
  // The badge doesn't wait for the thumbnail, so the page shows at once that it is a video.
  return (
    <View accessible accessibilityRole="image" accessibilityLabel={label} style={styles.fill}>
      {source && (
        <Image
          source={source}
          cachePolicy={cachePolicyFor(source)}
          contentFit="contain"
          style={styles.fill}
        />
      )}
      <PlayBadge />
    </View>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
