import { useEffect, useRef, useState } from "react";
import { StyleSheet, View } from "react-native";
import { useAuthStore } from "../../auth/authStore";
import { db } from "../../db/connection";
import { t } from "../../foundation/i18n";
import { useScreenCaptureBlock } from "../../locks/capture";
import { BehindChatLock } from "../../locks/LockedGate";
import { viewOnceView } from "../../media-pipeline/viewOnceView";
import { appState } from "../../platform/appState";
import { ContextMenuArea } from "../../platform/ContextMenuArea";
import { useAreScreensHidden } from "../../ui/layers";
import { OnceMark } from "../../ui/OnceMark";
import { useLeavePage } from "../../ui/useLeavePage";
import { useOnScreen } from "../../ui/useOnScreen";
import { Notice, Waiting } from "../Notice";
import { BLACK, ViewerHeader, WHITE } from "../ViewerHeader";
import { ZoomableImage } from "../ZoomableImage";
import { OncePlayer } from "./OncePlayer";
import { type OncePhase, OnceViewing } from "./OnceViewing";

const MARK = <OnceMark size={22} color={WHITE} />;

/** Shows the photo or video of a view-once message one single time. */
export function ViewOnceViewer({ messageId }: { messageId: string }) {
  useScreenCaptureBlock();
  const [meId] = useState(() => useAuthStore.getState().me?.id ?? "");
  const [view] = useState(() => viewOnceView(db, messageId, meId));
  const isVideo = view?.media === "video";
  const viewer = (
    <>
      <ViewerHeader title={isVideo ? t("View-once video") : t("View-once photo")} right={MARK} />
      <Viewing messageId={messageId} meId={meId} isVideo={isVideo} />
    </>
  );
  return view ? <BehindChatLock conversationId={view.conversationId}>{viewer}</BehindChatLock> : viewer;
}

interface ViewingProps {
  messageId: string;
  meId: string;
  isVideo: boolean;
}

function Viewing({ messageId, meId, isVideo }: ViewingProps) {
  const leave = useLeavePage();
  const [phase, setPhase] = useState<OncePhase>({ name: "opening" });
  const viewing = useRef<OnceViewing>(null);
  const isOnScreen = useOnScreen();
  const isHidden = useAreScreensHidden();
  const isInSight = isOnScreen && !isHidden;
  useEffect(() => {
    const begun = OnceViewing.begin({ db, messageId, meId }, setPhase);
    if (!begun) return leave();
    viewing.current = begun;
    void begun.open();
    const stopFollowing = appState.onChange((next) => {
      if (next !== "background" || !begun.isShowing) return;
      begun.close();
      leave();
    });
    return () => {
      stopFollowing();
      begun.close();
    };
  }, [messageId, meId, leave]);

  if (phase.name === "closed") return <Notice icon="eye-off-outline" text={phase.why} />;
  if (phase.name === "failed") {
    return (
      <Notice
        icon="alert-circle-outline"
        text={
          isVideo
            ? t("This video could not be opened. Check your connection and try again: it still opens once.")
            : t("This photo could not be opened. Check your connection and try again: it still opens once.")
        }
        onRetry={() => void viewing.current?.open()}
      />
    );
  }

  const isShowing = phase.name === "showing";
  const reveal = () => viewing.current?.reveal();
  const fail = () => viewing.current?.fail();
  return (
    <View style={styles.fill}>
      {/* Not loaded before the person is back from elsewhere: it would count as seen, and a video would play. */}
      {phase.name !== "opening" && (isShowing || isInSight) && (
        // A browser's menu would offer to save it.
        <ContextMenuArea onOpen={() => {}} style={styles.fill}>
          {isVideo ? (
            <OncePlayer uri={phase.uri} isShowing={isShowing && isInSight} onReady={reveal} onError={fail} />
          ) : (
            <OncePhoto uri={phase.uri} onReady={reveal} onError={fail} />
          )}
        </ContextMenuArea>
      )}
      {!isShowing && (
        <View style={[StyleSheet.absoluteFill, styles.cover]}>
          <Waiting text={t("Opening…")} />
        </View>
      )}
    </View>
  );
}

interface OncePhotoProps {
  uri: string;
  onReady: () => void;
  onError: () => void;
}

function OncePhoto({ uri, onReady, onError }: OncePhotoProps) {
  const [source] = useState({ uri });
  return (
    <ZoomableImage
      source={source}
      label={t("View-once photo")}
      cachePolicy="none"
      onLoad={onReady}
      onError={onError}
    />
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 }, cover: { backgroundColor: BLACK } });
