import { useLocalSearchParams } from "expo-router";
import { type Participant, RoomEvent, Track, type VideoTrack } from "livekit-client";
import { useEffect, useReducer } from "react";
import { StyleSheet, View } from "react-native";
import { useAuthStore } from "../auth/authStore";
import { callScreenShown, trackCallScreen } from "../calls/callScreens";
import { useCallStore } from "../calls/callStore";
import { claimCameraStart, endCall, showCallScreen, useCallSession } from "../calls/session/callSession";
import { sessionStatus } from "../calls/session/sessionStatus";
import { t } from "../foundation/i18n";
import { CallVideo } from "../platform/CallVideo";
import { IconButton } from "../ui/IconButton";
import { ThemedText } from "../ui/Text";
import { useLeavePage } from "../ui/useLeavePage";

export function CallScreen() {
  const { id } = useLocalSearchParams<{ id: string }>();
  const { session, security, call, room, waiting } = useCallSession();
  const busyEnd = useCallStore((store) => store.busyEnd);
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const goBack = useLeavePage();
  useEffect(() => trackCallScreen(id), [id]);
  useEffect(() => {
    callScreenShown(id);
    return showCallScreen(id);
  }, [id]);
  useEffect(() => {
    if (!room) return;
    const events = [
      RoomEvent.TrackSubscribed,
      RoomEvent.TrackUnsubscribed,
      RoomEvent.LocalTrackPublished,
    ] as const;
    for (const event of events) room.on(event, redraw);
    if (call?.kind === "video" && claimCameraStart()) void room.localParticipant.setCameraEnabled(true);
    redraw();
    return () => {
      for (const event of events) room.off(event, redraw);
    };
  }, [room, call?.kind]);
  useEffect(() => {
    if (!session) goBack();
  }, [session, goBack]);
  const people: Participant[] = room ? [room.localParticipant, ...room.remoteParticipants.values()] : [];
  return (
    <View style={styles.page}>
      <ThemedText>
        {room
          ? (security?.emoji?.map(({ emoji }) => emoji).join(" ") ?? "")
          : sessionStatus(session, security, call, meId, busyEnd, waiting)}
      </ThemedText>
      {people.map((person) => {
        const track = person.getTrackPublication(Track.Source.Camera)?.track;
        return track ? (
          <CallVideo key={person.identity} track={track as VideoTrack} fit="cover" style={styles.video} />
        ) : null;
      })}
      <IconButton
        icon="call"
        variant="danger"
        accessibilityLabel={t("End call")}
        onPress={() => endCall(id)}
      />
    </View>
  );
}
const styles = StyleSheet.create({ page: { flex: 1, padding: 40 }, video: { width: 200, height: 150 } });
