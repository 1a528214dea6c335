import { useState } from "react";
import type { Message } from "../db/messageQueries";
import { t } from "../foundation/i18n";
import type { PollContent } from "../model/content";
import { LIMITS } from "../model/limits";
import { getEngine } from "../sync/engineInUse";
import { canStillReword } from "../sync/polls";
import { Button } from "../ui/Button";
import { Card } from "../ui/controls/Card";
import { Screen } from "../ui/Screen";
import { ThemedText } from "../ui/Text";
import { toast } from "../ui/toast";
import { useLeavePage } from "../ui/useLeavePage";
import { wordsOf } from "./pollForm";
import { QuestionField } from "./QuestionField";
import { sentPoll } from "./sentPoll";

/** Puts right what a poll asks that was sent a moment ago. */
export function QuestionEditor({ message, poll }: { message: Message; poll: PollContent }) {
  const [text, setText] = useState(poll.question);
  const leave = useLeavePage();
  const isInTime = () => canStillReword(message, getEngine().serverNow());
  const [wasInTime] = useState(isInTime);
  const question = wordsOf(text, LIMITS.MAX_POLL_QUESTION_CHARS);

  const save = () => {
    const current = sentPoll(message.id);
    // Judged once more: of a late question, the other phones would take nothing.
    const isSaved =
      current && isInTime() && getEngine().editMessage(message.id, { ...current.poll, question });
    if (!isSaved) {
      toast(t("The question can only be changed in the first 15 minutes"), "error");
      return;
    }
    toast(t("Question changed"), "success");
    leave();
  };
  return (
    <Screen scroll header>
      <QuestionField value={text} onChangeText={setText} />
      <ThemedText type="small" secondary>
        {t(
          "Only the question can be put right, in the first 15 minutes: votes already cast stay with their options.",
        )}
      </ThemedText>
      {poll.options.map((option, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they never change places
        <Card key={place}>
          <ThemedText>{option.text}</ThemedText>
        </Card>
      ))}
      <Button
        title={t("Save question")}
        icon="checkmark"
        disabled={!wasInTime || !question || question === poll.question}
        onPress={save}
      />
    </Screen>
  );
}
