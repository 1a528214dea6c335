/*
 * Runs the sheet from which a game is sent into the chat as a message. It opens on a grid of
 * games; a tap there either sends the game at once or moves on to a step that first collects
 * options. Both ways end in the same function, which sends the message and then closes the sheet.
 * The current step is local state and decides the title, the content and who does the scrolling.
 */
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import Animated, { FadeInDown } from "react-native-reanimated";
import { GAME_INFO } from "../../../bubbles/gameRules";
import { t } from "../../../foundation/i18n";
import type { GameContent, GameKind } from "../../../model/content";
import { EmojiPicture } from "../../../ui/EmojiPicture";
import { PressableScale } from "../../../ui/PressableScale";
import { BottomSheet } from "../../../ui/Sheet";
import { ThemedText } from "../../../ui/Text";
import { Radius, Spacing, useTheme } from "../../../ui/theme";
import { useChatControls } from "../../chatControls";
import type { AttachSheetProps } from "../entries";
import { DrawStep } from "./DrawStep";
import { WheelStep } from "./WheelStep";

/**
 * Apart from "pick", the steps bear the names of their games, so a step can serve directly as a
 * key into GAME_INFO for the title.
 */
type Step = "pick" | "wheel" | "whopays";

/** Starts a game. Nobody decides how it ends: that follows from the message. */
export function GamesSheet({ visible, onClose }: AttachSheetProps) {
  const { send } = useChatControls();
  const [step, setStep] = useState<Step>("pick");
  const [wasVisible, setWasVisible] = useState(visible);
  // Adjusts the state during render rather than in an effect, so a reopened sheet doesn't first
  // paint the step it was left on. Recording the new value at once makes the condition false on
  // the repeated render; without that, it would render without end.
  if (visible !== wasVisible) {
    setWasVisible(visible);
    if (visible) setStep("pick"); // closing, it keeps its looks
  }

  const start = (game: Omit<GameContent, "type">) => {
    if (!visible) return; // a second tap while it closes
    send({ kind: "game", content: { type: "game", ...game } });
    onClose();
  };
  // These two games need options, so they get a step of their own and are sent from there. Any
  // other kind goes out straight away, without options.
  const choose = (game: GameKind) => {
    if (game === "wheel" || game === "whopays") setStep(game);
    else start({ game });
  };
  return (
    <BottomSheet
      ownScroll={step === "wheel"}
      visible={visible}
      onClose={onClose}
      title={step === "pick" ? t("Games") : GAME_INFO[step].title}
    >
      {step === "pick" && <Games onChoose={choose} />}
      {step === "wheel" && <WheelStep onSpin={(options) => start({ game: "wheel", options })} />}
      {step === "whopays" && <DrawStep onDraw={(options) => start({ game: "whopays", options })} />}
    </BottomSheet>
  );
}

function Games({ onChoose }: { onChoose: (game: GameKind) => void }) {
  const theme = useTheme();
  // Object.keys is typed as plain strings, hence the cast. The tiles stand in the order in which
  // GAME_INFO lists its games, and a new entry there appears here by itself.
  const games = Object.keys(GAME_INFO) as GameKind[];
  return (
    <View style={styles.games}>
      <View style={styles.grid}>
        {games.map((game, place) => {
          const { emoji, title, blurb } = GAME_INFO[game];
          // The place in the list sets the delay of the entrance: the first tile waits 0 ms, the
          // fourth 3 × 40 = 120 ms.
          return (
            <Animated.View key={game} entering={entranceOf(place)} style={styles.cell}>
              <PressableScale
                accessibilityRole="button"
                accessibilityLabel={title}
                onPress={() => onChoose(game)}
                scaleTo={0.95}
                style={[styles.tile, { backgroundColor: theme.surface }]}
              >
                <EmojiPicture emoji={emoji} size={38} />
                <ThemedText type="bodyStrong" style={styles.centred}>
                  {title}
                </ThemedText>
                <ThemedText type="small" secondary style={styles.centred}>
                  {blurb}
                </ThemedText>
              </PressableScale>
            </Animated.View>
          );
        })}
      </View>
      <ThemedText type="small" secondary style={styles.centred}>
        {t("Everyone sees the same result, and nobody can pick it.")}
      </ThemedText>
    </View>
  );
}

/** Each comes a little after the one before. */
const entranceOf = (place: number) => FadeInDown.delay(40 * place);

/**
 * A basis of 40% puts two cells in a row, as three would need 120%. Growing, they share what is
 * left, and a last cell without a neighbour takes the full width.
 */
const styles = StyleSheet.create({
  games: { gap: Spacing.three, paddingHorizontal: Spacing.four, paddingTop: Spacing.two },
  grid: { flexDirection: "row", flexWrap: "wrap", gap: 12 },
  cell: { flexBasis: "40%", flexGrow: 1 },
  tile: {
    alignItems: "center",
    borderRadius: Radius.lg,
    flexGrow: 1,
    gap: 2,
    paddingHorizontal: Spacing.two,
    paddingVertical: Spacing.three,
  },
  centred: { textAlign: "center" },
});
