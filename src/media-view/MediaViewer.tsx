import { useLocalSearchParams } from "expo-router";
import { useMemo } from "react";
import { StyleSheet, View } from "react-native";
import { db } from "../db/connection";
import { viewOnceMessageFor } from "../media-pipeline/viewOnceView";
import { AlbumViewer } from "./album/AlbumViewer";
import type { MediaParams } from "./album/albumFrom";
import { ViewOnceViewer } from "./once/ViewOnceViewer";
import { BLACK } from "./ViewerHeader";

/** A photo or video over the whole screen. What opens only once has a viewer of its own, however one came here. */
export function MediaViewer() {
  const { once, ...params }: MediaParams & { once?: unknown } = useLocalSearchParams();
  const { blobId } = params;
  const messageId = useMemo(() => {
    if (typeof once === "string") return once;
    return typeof blobId === "string" ? viewOnceMessageFor(db, blobId) : null;
  }, [once, blobId]);
  return (
    <View style={styles.screen}>
      {messageId ? (
        <ViewOnceViewer key={messageId} messageId={messageId} />
      ) : (
        <AlbumViewer key={String(blobId)} params={params} />
      )}
    </View>
  );
}

const styles = StyleSheet.create({ screen: { backgroundColor: BLACK, flex: 1 } });
