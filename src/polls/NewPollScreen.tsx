import { useLocalSearchParams } from "expo-router";
import { useState } from "react";
import { KeptBehindLock } from "../locks/KeptBehindLock";
import { NewPoll } from "./NewPoll";
import { QuestionEditor } from "./QuestionEditor";
import { sentPoll } from "./sentPoll";

/** Asks a chat something, or puts right what a poll asks. */
export function NewPollScreen() {
  const { conversationId = "", edit } = useLocalSearchParams<{ conversationId?: string; edit?: string }>();
  const [sent] = useState(() => (edit ? sentPoll(edit) : null));
  return (
    <KeptBehindLock conversationId={sent?.message.conversationId ?? conversationId}>
      {sent ? <QuestionEditor {...sent} /> : <NewPoll conversationId={conversationId} />}
    </KeptBehindLock>
  );
}
