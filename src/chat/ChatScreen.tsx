import { useLocalSearchParams } from "expo-router";
import { Chat } from "./Chat";
import { BehindChatLock } from "./LockedGate";

export function ChatScreen() {
  const { id, messageId } = useLocalSearchParams<{ id: string; messageId?: string }>();
  return (
    <BehindChatLock conversationId={id}>
      <Chat key={id} id={id} messageId={messageId} />
    </BehindChatLock>
  );
}
