/*
 * Asks for some words of the phrase by their number, each with a few choices to tap. The hook
 * usePhraseQuiz keeps the questions and answers, and PhraseQuiz only draws that state and passes
 * taps to its pick. The caller owns the state, so it can judge the misses and keep the progress
 * while the questions are off screen. Both must be given the same words.
 */
import { useEffect, useRef, useState } from "react";
import { StyleSheet, View } from "react-native";
import { randomPhraseWord } from "../../crypto/recovery";
import { t } from "../../foundation/i18n";
import { useScreenCaptureBlock } from "../../locks/capture";
import { haptics } from "../../platform/haptics";
import { Icon } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { ThemedText } from "../../ui/Text";
import { Radius, Spacing, useTheme } from "../../ui/theme";
import { type PhraseQuestion, phraseQuiz } from "./phraseCheck";

interface Pick {
  /**
   * Counted from 0, as an index into the words; people see it plus one.
   */
  position: number;
  word: string;
}

export interface PhraseQuizState {
  quiz: PhraseQuestion[];
  /** Positions answered right. */
  found: ReadonlySet<number>;
  /** The last wrong pick, as long as it is marked. */
  miss: Pick | null;
  /**
   * Counts each wrong tap, also a second one on the same word. It never goes down.
   */
  misses: number;
  complete: boolean;
  pick(position: number, word: string): void;
}

const MISS_MARK_MS = 700;

/** The questions stay the same for as long as the caller is shown. */
export function usePhraseQuiz(words: string[]): PhraseQuizState {
  // Built once, from the words of the first render. Built anew on each render, the choices could
  // change under the finger.
  const [quiz] = useState(() => phraseQuiz(words, randomPhraseWord));
  const [found, setFound] = useState<ReadonlySet<number>>(new Set());
  const [miss, setMiss] = useState<Pick | null>(null);
  const [misses, setMisses] = useState(0);
  // A ref, because a new timer needs no render.
  const unmark = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(unmark.current), []);

  const pick = (position: number, word: string) => {
    // An answered question takes no more taps, so a stray one can't count as a miss.
    if (found.has(position)) return;
    if (word === words[position]) {
      // A new set, since React would skip the render if it were given the same object again.
      setFound(new Set(found).add(position));
      haptics.play("selection");
      return;
    }
    setMiss({ position, word });
    setMisses((count) => count + 1);
    haptics.play("error");
    // Each mark gets its full time. With misses at 0 and 500 ms, the first timer would otherwise
    // remove the second mark at 700; this way it stays until 1200.
    clearTimeout(unmark.current);
    unmark.current = setTimeout(() => setMiss(null), MISS_MARK_MS);
  };

  return { quiz, found, miss, misses, complete: quiz.every(({ position }) => found.has(position)), pick };
}

interface PhraseQuizProps {
  words: string[];
  state: PhraseQuizState;
  disabled?: boolean;
}

/**
 * The word serves as the key of a choice, so the choices within a question must differ.
 */
export function PhraseQuiz({ words, state, disabled = false }: PhraseQuizProps) {
  const { quiz, found, miss, pick } = state;
  useScreenCaptureBlock(); // each question shows one of the words
  return (
    <View style={styles.quiz}>
      {quiz.map(({ position, choices }) => (
        <View key={position} style={styles.question}>
          <ThemedText type="small" secondary>
            {t("Word {value}", { value: position + 1 })}
          </ThemedText>
          <View style={styles.choices}>
            {choices.map((word) => (
              <Choice
                key={word}
                word={word}
                position={position}
                isFound={found.has(position) && word === words[position]}
                isMiss={miss?.position === position && miss.word === word}
                onPress={() => !disabled && pick(position, word)}
              />
            ))}
          </View>
        </View>
      ))}
    </View>
  );
}

interface ChoiceProps {
  word: string;
  position: number;
  isFound: boolean;
  isMiss: boolean;
  onPress: () => void;
}

function Choice({ word, position, isFound, isMiss, onPress }: ChoiceProps) {
  const theme = useTheme();
  // Green and red can show side by side in one question: a right pick doesn't clear the mark of a
  // wrong one made just before, which goes when its time is up.
  const border = isFound ? theme.success : isMiss ? theme.danger : theme.border;
  const named = { value: position + 1, choice: word };
  return (
    <PressableScale
      accessibilityRole="button"
      // In a browser, a button can't be selected.
      accessibilityLabel={
        isFound ? t("Word {value}: {choice}, correct", named) : t("Word {value}: {choice}", named)
      }
      scaleTo={0.95}
      onPress={onPress}
      style={[styles.choice, { backgroundColor: theme.surface, borderColor: border }]}
    >
      {isFound && <Icon name="checkmark" size={18} color={theme.success} />}
      <ThemedText type="bodyStrong" style={isMiss && { color: theme.danger }}>
        {word}
      </ThemedText>
    </PressableScale>
  );
}

const styles = StyleSheet.create({
  quiz: { gap: Spacing.three },
  question: { gap: Spacing.two },
  choices: { flexDirection: "row", flexWrap: "wrap", gap: Spacing.two },
  choice: {
    alignItems: "center",
    borderRadius: Radius.md,
    borderWidth: 1.5,
    flexBasis: "45%",
    flexDirection: "row",
    flexGrow: 1,
    gap: Spacing.one,
    justifyContent: "center",
    minHeight: 46,
    paddingHorizontal: Spacing.two,
  },
});
