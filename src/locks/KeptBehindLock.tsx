import type { ReactNode } from "react";
import { StyleSheet, View } from "react-native";
import { InertView } from "../platform/InertView";
import { ChatGate, useChatClosed } from "./LockedGate";

interface KeptBehindLockProps {
  conversationId: string;
  children: ReactNode;
}

/**
 * For a form that belongs to a chat. Leaving the app closes the locked chats: what was written for one stays, but
 * nobody may see it.
 */
export function KeptBehindLock({ conversationId, children }: KeptBehindLockProps) {
  const isClosed = useChatClosed(conversationId);
  return (
    <>
      <InertView isInert={isClosed} style={styles.fill}>
        {children}
      </InertView>
      {isClosed && (
        <View style={StyleSheet.absoluteFill}>
          <ChatGate />
        </View>
      )}
    </>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
