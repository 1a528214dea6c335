import { useLocalSearchParams } from "expo-router";
import { useEffect, useState } from "react";
import { StyleSheet, View } from "react-native";
import { GateOver } from "../../locks/GateOver";
import { useChatClosed } from "../../locks/LockedGate";
import { type VideoNoteSession, videoNoteSession } from "../../media-edit/videoNoteSession";
import { InertView } from "../../platform/InertView";
import { LightSystemBars } from "../../ui/systemBars";
import { Brand } from "../../ui/theme";
import { useLeavePage } from "../../ui/useLeavePage";
import { Recorder } from "./Recorder";

export function VideoNoteScreen() {
  const params = useLocalSearchParams<{ session?: string }>();
  // It ends before the page is gone.
  const [session] = useState(() => videoNoteSession(params.session));
  const leave = useLeavePage();
  useEffect(() => {
    if (!session) leave();
  }, [session, leave]);
  return (
    <View style={styles.screen}>{session && <LockableRecorder session={session} onLeave={leave} />}</View>
  );
}

interface LockableRecorderProps {
  session: VideoNoteSession;
  onLeave: () => void;
}

/** Leaving the app closes the locked chats, also for a question of the system's. */
function LockableRecorder({ session, onLeave }: LockableRecorderProps) {
  const isClosed = useChatClosed(session.conversationId);
  return (
    <>
      <InertView isInert={isClosed} style={styles.fill}>
        <Recorder session={session} isCovered={isClosed} onLeave={onLeave} />
      </InertView>
      {isClosed ? <GateOver onClose={onLeave} /> : <LightSystemBars />}
    </>
  );
}

const styles = StyleSheet.create({
  screen: { backgroundColor: Brand.night, flex: 1 },
  fill: { flex: 1 },
});
