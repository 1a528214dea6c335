import { type ComponentRef, useRef } from "react";
import { StyleSheet, type TextInput, View } from "react-native";
import Animated, { FadeInUp, FadeOutUp, LinearTransition } from "react-native-reanimated";
import { t } from "../foundation/i18n";
import { LIMITS } from "../model/limits";
import { Button } from "../ui/Button";
import { choiceProps } from "../ui/choice";
import { GOES_ON } from "../ui/FormParts";
import { Icon } from "../ui/Icon";
import { IconButton } from "../ui/IconButton";
import { PressableScale } from "../ui/PressableScale";
import { ThemedText } from "../ui/Text";
import { TextField } from "../ui/TextField";
import { Spacing, useTheme } from "../ui/theme";
import { type PollForm, problemOf } from "./pollForm";

interface OptionFieldsProps {
  form: PollForm;
  onChange: (changes: Partial<PollForm>) => void;
}

/** What can be voted for, and in a quiz which of it is right. */
export function OptionFields({ form, onChange }: OptionFieldsProps) {
  const theme = useTheme();
  const { options, nextKey, isQuiz, answerKey } = form;
  const fields = useRef(new Map<number, ComponentRef<typeof TextInput>>());
  const problem = problemOf(form);

  const write = (key: number, text: string) =>
    onChange({ options: options.map((option) => (option.key === key ? { key, text } : option)) });
  const remove = (key: number) =>
    onChange({
      options: options.filter((option) => option.key !== key),
      answerKey: answerKey === key ? null : answerKey,
    });
  const add = () => onChange({ options: [...options, { key: nextKey, text: "" }], nextKey: nextKey + 1 });

  return (
    <View style={styles.options}>
      {options.map(({ key, text }, place) => {
        const value = place + 1;
        const isAnswer = key === answerKey;
        return (
          <Animated.View
            key={key}
            entering={FadeInUp.duration(180)}
            exiting={FadeOutUp.duration(140)}
            layout={LinearTransition.springify().damping(20)}
            style={styles.option}
          >
            {isQuiz && (
              <PressableScale
                {...choiceProps(isAnswer)}
                accessibilityLabel={t("Option {value} is the right answer", { value })}
                haptic="selection"
                hitSlop={8}
                onPress={() => onChange({ answerKey: key })}
              >
                <Icon
                  name={isAnswer ? "checkmark-circle" : "ellipse-outline"}
                  size={26}
                  color={isAnswer ? theme.success : theme.textTertiary}
                />
              </PressableScale>
            )}
            <View style={styles.field}>
              <TextField
                ref={(field) => {
                  if (field) fields.current.set(key, field);
                  else fields.current.delete(key);
                }}
                value={text}
                onChangeText={(next) => write(key, next)}
                accessibilityLabel={t("Option {value}", { value })}
                placeholder={t("Option {value}", { value })}
                maxLength={LIMITS.MAX_POLL_OPTION_CHARS}
                {...GOES_ON}
                onSubmitEditing={() => fields.current.get(options[place + 1]?.key ?? key)?.focus()}
              />
            </View>
            {options.length > LIMITS.MIN_POLL_OPTIONS && (
              <IconButton
                icon="remove-circle"
                variant="plain"
                color={theme.textTertiary}
                accessibilityLabel={t("Remove option {value}", { value })}
                onPress={() => remove(key)}
              />
            )}
          </Animated.View>
        );
      })}
      {options.length < LIMITS.MAX_POLL_OPTIONS && (
        <Button title={t("Add option")} icon="add" variant="ghost" onPress={add} />
      )}
      <View accessibilityLiveRegion="polite" style={!problem && styles.absent}>
        {problem && (
          <ThemedText type="small" secondary style={problem === "repeated" && { color: theme.danger }}>
            {problem === "repeated"
              ? t("Two options say the same thing.")
              : t("Tap the circle beside the right answer.")}
          </ThemedText>
        )}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  options: { gap: Spacing.two },
  option: { alignItems: "center", flexDirection: "row", gap: Spacing.two },
  field: { flex: 1 },
  // Always there, or screen readers would miss its first text; it must not take up a gap meanwhile.
  absent: { position: "absolute" },
});
