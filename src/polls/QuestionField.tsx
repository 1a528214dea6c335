import { t } from "../foundation/i18n";
import { LIMITS } from "../model/limits";
import { TextField } from "../ui/TextField";

interface QuestionFieldProps {
  value: string;
  onChangeText: (text: string) => void;
  placeholder?: string;
}

export function QuestionField(field: QuestionFieldProps) {
  return (
    <TextField
      {...field}
      label={t("Question")}
      icon="help-circle-outline"
      maxLength={LIMITS.MAX_POLL_QUESTION_CHARS}
      autoFocus
    />
  );
}
