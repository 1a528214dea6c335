import { useLocalSearchParams } from "expo-router";
import { type ComponentType, useEffect, useState } from "react";
import { StyleSheet, View } from "react-native";
import { GateOver } from "../locks/GateOver";
import { useChatClosed } from "../locks/LockedGate";
import { InertView } from "../platform/InertView";
import { LightSystemBars } from "../ui/systemBars";
import { useLeavePage } from "../ui/useLeavePage";

interface EditorProps<Session> {
  session: Session;
  isCovered: boolean;
  onLeave: () => void;
}

interface EditorPageProps<Session> {
  find: (id: string | undefined) => Session | null;
  Editor: ComponentType<EditorProps<Session>>;
  backgroundColor: string;
}

/** The page of one of the `editorSessions`. */
export function EditorPage<Session extends { conversationId: string }>({
  find,
  Editor,
  backgroundColor,
}: EditorPageProps<Session>) {
  const { session: id } = useLocalSearchParams<{ session?: string }>();
  // It ends before the page is gone.
  const [session] = useState(() => find(id));
  const leave = useLeavePage();
  // After a restart on this page, for example.
  useEffect(() => {
    if (!session) leave();
  }, [session, leave]);
  return (
    <View style={[styles.fill, { backgroundColor }]}>
      {session && <Lockable session={session} Editor={Editor} onLeave={leave} />}
    </View>
  );
}

interface LockableProps<Session> extends Pick<EditorPageProps<Session>, "Editor"> {
  session: Session;
  onLeave: () => void;
}

/**
 * Leaving the app closes the locked chats, also for a picker or a question of the system's. What is on its way into
 * one stays, but nobody may see it.
 */
function Lockable<Session extends { conversationId: string }>({
  session,
  Editor,
  onLeave,
}: LockableProps<Session>) {
  const isClosed = useChatClosed(session.conversationId);
  return (
    <>
      <InertView isInert={isClosed} style={styles.fill}>
        <Editor session={session} isCovered={isClosed} onLeave={onLeave} />
      </InertView>
      {isClosed ? <GateOver onClose={onLeave} /> : <LightSystemBars />}
    </>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
