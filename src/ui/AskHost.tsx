import { useRef } from "react";
import { Modal, Pressable, ScrollView, StyleSheet, useWindowDimensions, View } from "react-native";
import Animated, { useAnimatedStyle, useSharedValue, withTiming } from "react-native-reanimated";
import { t } from "../foundation/i18n";
import { type AskButton, type Question, useAskStore } from "./ask";
import { Button, type ButtonVariant } from "./Button";
import { CURRENT_PASSWORD, SENDS } from "./FormParts";
import { useWindowClosing, WindowBehindLayers } from "./layers";
import { beginSheetExit } from "./sheets";
import { ThemedText } from "./Text";
import { TextField } from "./TextField";
import { Durations, Radius, Shadow, Spacing, Timings, useTheme } from "./theme";

/** Once, at the root. One question after the other, each in a window above everything else. */
export function AskHost() {
  const current = useAskStore((store) => store.asked[0]);
  return current && <AskDialog key={current.id} question={current.question} onAnswer={current.answer} />;
}

/** Lower than this, buttons below each other would leave no room for what is asked. */
const SHORT_WINDOW = 480;

interface AskDialogProps {
  question: Question;
  onAnswer: (key: string | null) => void;
}

function AskDialog({ question: { title, message, onPassword, buttons }, onAnswer }: AskDialogProps) {
  const theme = useTheme();
  const isList = buttons.length > 2;
  const isShort = useWindowDimensions().height < SHORT_WINDOW;
  const isStacked = isList && !isShort;
  const shown = useSharedValue(0);
  const answer = useAnswerOnce((key) => {
    const endExit = beginSheetExit();
    shown.value = withTiming(0, Timings.fast);
    // The answer comes when the window has gone: what the asker shows next must not open behind it.
    setTimeout(() => {
      onAnswer(key);
      endExit();
    }, Durations.fast);
  });

  const closing = useWindowClosing(true, () => answer(null));

  const backdropMotion = useAnimatedStyle(() => ({ opacity: shown.value }));
  const panelMotion = useAnimatedStyle(() => ({
    opacity: shown.value,
    transform: [{ scale: 0.94 + 0.06 * shown.value }],
  }));

  return (
    <Modal
      transparent
      animationType="none"
      statusBarTranslucent
      navigationBarTranslucent
      supportedOrientations={["portrait", "landscape-left", "landscape-right"]}
      // A screen reader says the window's name and the first button, and would pass over what is at stake.
      aria-label={message ? `${title} ${message}` : title}
      {...closing}
      onShow={() => {
        shown.value = withTiming(1, Timings.fast);
      }}
    >
      <WindowBehindLayers>
        <View style={styles.center}>
          {/* Before the backdrop, which lies under it all the same: the first button shall get the focus. */}
          <Animated.View
            style={[
              styles.panel,
              isShort && styles.wide,
              { backgroundColor: theme.background, borderColor: theme.border },
              { ...Shadow.soft, shadowColor: theme.shadow },
              panelMotion,
            ]}
          >
            <ScrollView style={styles.words} contentContainerStyle={styles.wordsContent}>
              <ThemedText type="subtitle" accessibilityRole="header">
                {title}
              </ThemedText>
              {message ? <ThemedText secondary>{message}</ThemedText> : null}
              {onPassword && (
                <TextField
                  autoFocus
                  label={t("Your password")}
                  {...CURRENT_PASSWORD}
                  onChangeText={onPassword}
                  {...SENDS}
                  onSubmitEditing={() => answer(buttons.at(-1)!.key)}
                />
              )}
            </ScrollView>
            <View style={[styles.buttons, isStacked && styles.stacked]}>
              {buttons.map((button) => (
                <Button
                  key={button.key}
                  title={button.label}
                  variant={variantOf(button, isList)}
                  onPress={() => answer(button.key)}
                  style={isStacked ? undefined : styles.side}
                />
              ))}
            </View>
          </Animated.View>
          <Animated.View style={[StyleSheet.absoluteFill, { backgroundColor: theme.scrim }, backdropMotion]}>
            <Pressable
              accessibilityRole="button"
              accessibilityLabel={t("Close")}
              onPress={() => answer(null)}
              style={styles.fill}
            />
          </Animated.View>
        </View>
      </WindowBehindLayers>
    </Modal>
  );
}

/** A second tap while the dialog fades must not answer again. */
function useAnswerOnce(answer: (key: string | null) => void) {
  const hasAnswered = useRef(false);
  return (key: string | null) => {
    if (hasAnswered.current) return;
    hasAnswered.current = true;
    answer(key);
  };
}

/** Of several ways to go on, none may shout louder than the others. */
function variantOf({ style }: AskButton, isList: boolean): ButtonVariant {
  if (style === "destructive") return "danger";
  if (style === "cancel") return isList ? "ghost" : "secondary";
  return isList ? "secondary" : "primary";
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  center: { alignItems: "center", flex: 1, justifyContent: "center", padding: Spacing.four },
  panel: {
    borderRadius: Radius.xl,
    borderWidth: StyleSheet.hairlineWidth,
    maxHeight: "85%",
    maxWidth: 400,
    width: "100%",
    zIndex: 1,
  },
  wide: { maxWidth: 600 },
  words: { flexGrow: 0, flexShrink: 1 },
  wordsContent: { gap: Spacing.two, padding: Spacing.four, paddingBottom: Spacing.three },
  buttons: {
    flexDirection: "row",
    flexWrap: "wrap",
    gap: Spacing.two,
    padding: Spacing.three,
    paddingTop: Spacing.one,
  },
  stacked: { flexDirection: "column", flexWrap: "nowrap" },
  // Side by side while both fit, below each other when their words are long or large.
  side: { flexBasis: 130, flexGrow: 1, paddingHorizontal: Spacing.two },
});
