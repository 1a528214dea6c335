import { useRef } from "react";
import { StyleSheet, View } from "react-native";
import { useAuthStore } from "../auth/authStore";
import { DisappearsBefore } from "../chat/composer/DisappearsBefore";
import { SendGuardSheet } from "../chat/security/SendGuardSheet";
import { useSendQuestion } from "../chat/security/useSendQuestion";
import { t } from "../foundation/i18n";
import { goToChat } from "../links/goToChat";
import { haptics } from "../platform/haptics";
import { getEngine } from "../sync/engineInUse";
import { ILLUSTRATIONS } from "../ui/art";
import { Button } from "../ui/Button";
import { Card } from "../ui/controls/Card";
import { Segmented } from "../ui/controls/Segmented";
import { Toggle } from "../ui/controls/Toggle";
import { FloatingIllustration } from "../ui/EmptyState";
import { Caption } from "../ui/FormParts";
import { Screen } from "../ui/Screen";
import { ThemedText } from "../ui/Text";
import { Spacing } from "../ui/theme";
import { useKeptForm } from "../ui/useKeptForm";
import { OptionFields } from "./OptionFields";
import { EMPTY_FORM, ENDINGS, type PollForm, pollFrom } from "./pollForm";
import { QuestionField } from "./QuestionField";

export function NewPoll({ conversationId }: { conversationId: string }) {
  const [form, setForm, forgetForm] = useKeptForm("poll", conversationId, EMPTY_FORM);
  const change = (changes: Partial<PollForm>) => setForm((current) => ({ ...current, ...changes }));
  const hasSent = useRef(false);

  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const { heldSend, sendAsked } = useSendQuestion(meId);

  const post = async () => {
    const content = pollFrom(form, getEngine().serverNow());
    // The page takes a moment to close, and takes taps meanwhile.
    if (!content || !conversationId || hasSent.current) return;
    hasSent.current = true;
    const messageId = await sendAsked({ conversationId, kind: "poll", content });
    hasSent.current = messageId !== null;
    if (messageId === null) return;
    haptics.play("success");
    forgetForm();
    // The chat may show much older messages.
    goToChat(conversationId, { messageId, closesPage: true });
  };
  return (
    <Screen scroll header>
      <View style={styles.intro}>
        <FloatingIllustration source={ILLUSTRATIONS.polls} size={110} />
        <ThemedText secondary style={styles.centered}>
          {t("Ask the group. Everyone sees the results live.")}
        </ThemedText>
      </View>
      <QuestionField
        value={form.question}
        onChangeText={(question) => change({ question })}
        placeholder={t("Where do we eat on Friday?")}
      />
      <Caption text={t("OPTIONS")} />
      <OptionFields form={form} onChange={change} />
      <Card>
        <Choice
          title={t("Quiz")}
          text={t("One right answer. Each person sees it once they answer.")}
          isOn={form.isQuiz}
          onChange={(isQuiz) => change({ isQuiz })}
        />
        {!form.isQuiz && (
          <Choice
            title={t("Allow several answers")}
            text={t("People can pick more than one option.")}
            isOn={form.picksSeveral}
            onChange={(picksSeveral) => change({ picksSeveral })}
          />
        )}
        <Choice
          title={t("Hide who voted")}
          text={t("Everyone sees how many picked each option, not who.")}
          isOn={form.hidesNames}
          onChange={(hidesNames) => change({ hidesNames })}
        />
      </Card>
      <Caption text={t("VOTING ENDS")} />
      <Segmented
        options={ENDINGS.map(({ id, label }) => ({ id, label: t(label) }))}
        value={form.ending}
        onChange={(ending) => change({ ending })}
        style={styles.endings}
      />
      <DisappearsBefore
        conversationId={conversationId}
        afterMs={ENDINGS.find(({ id }) => id === form.ending)?.afterMs ?? null}
      />
      <Button title={t("Send poll")} icon="send" disabled={!pollFrom(form, 0)} onPress={() => void post()} />
      <SendGuardSheet held={heldSend} />
    </Screen>
  );
}

interface ChoiceProps {
  title: string;
  text: string;
  isOn: boolean;
  onChange: (isOn: boolean) => void;
}

function Choice({ title, text, isOn, onChange }: ChoiceProps) {
  return (
    <View style={styles.choice}>
      <View style={styles.words}>
        <ThemedText>{title}</ThemedText>
        <ThemedText type="small" secondary>
          {text}
        </ThemedText>
      </View>
      <Toggle accessibilityLabel={title} value={isOn} onValueChange={onChange} />
    </View>
  );
}

const styles = StyleSheet.create({
  intro: { alignItems: "center", gap: Spacing.two },
  centered: { maxWidth: 260, textAlign: "center" },
  choice: { alignItems: "center", flexDirection: "row", gap: Spacing.three, paddingVertical: Spacing.one },
  words: { flex: 1, gap: Spacing.half },
  endings: { margin: 0 },
});
