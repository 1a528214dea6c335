/*
 * Takes the chat and an optional message from the route, and draws the chat behind its lock,
 * mounted anew for each id.
 */
import { useLocalSearchParams } from "expo-router";
import { BehindChatLock } from "../locks/LockedGate";
import { Chat } from "./Chat";

export function ChatScreen() {
  const { id, messageId } = useLocalSearchParams<{ id: string; messageId?: string }>();
  return (
    <BehindChatLock conversationId={id}>
      <Chat key={id} id={id} messageId={messageId} />
    </BehindChatLock>
  );
}
