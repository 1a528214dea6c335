import { useLocalSearchParams } from "expo-router";
import { useEffect, useState } from "react";
import { StyleSheet, View } from "react-native";
import { GateOver } from "../../locks/GateOver";
import { useChatClosed } from "../../locks/LockedGate";
import { InertView } from "../../platform/InertView";
import { LightSystemBars } from "../../ui/systemBars";
import { useLeavePage } from "../../ui/useLeavePage";
import { type ComposeSession, composeSession } from "../composeSession";
import { Composer } from "./Composer";

/** Where photos and videos are looked over before they go into a chat. */
export function MediaComposeScreen() {
  const { session: id } = useLocalSearchParams<{ session?: string }>();
  const [session] = useState(() => composeSession(id));
  const leave = useLeavePage();
  // After a restart on this page, for example.
  useEffect(() => {
    if (!session) leave();
  }, [session, leave]);
  return <View style={styles.page}>{session && <LockableComposer session={session} onLeave={leave} />}</View>;
}

interface LockableComposerProps {
  session: ComposeSession;
  onLeave: () => void;
}

/** Leaving the app closes the locked chats. What was picked for one stays, but nobody may see it. */
function LockableComposer({ session, onLeave }: LockableComposerProps) {
  const isClosed = useChatClosed(session.conversationId);
  return (
    <>
      <InertView isInert={isClosed} style={styles.fill}>
        <Composer session={session} isCovered={isClosed} onLeave={onLeave} />
      </InertView>
      {isClosed ? <GateOver onClose={onLeave} /> : <LightSystemBars />}
    </>
  );
}

const styles = StyleSheet.create({
  page: { backgroundColor: "#000000", flex: 1 },
  fill: { flex: 1 },
});
