import { useLocalSearchParams } from "expo-router";
import { KeptBehindLock } from "../../locks/KeptBehindLock";
import { NewMeetup } from "./NewMeetup";

/** Proposes a place and a time to a chat. */
export function NewMeetupScreen() {
  const { conversationId = "" } = useLocalSearchParams<{ conversationId?: string }>();
  return (
    <KeptBehindLock conversationId={conversationId}>
      <NewMeetup conversationId={conversationId} />
    </KeptBehindLock>
  );
}
