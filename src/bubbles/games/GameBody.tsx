/*
 * Draws a game message as a heading, the moving piece and a line for the result. GameBody checks
 * the content and hands anything it can't play to WordsBody. GameCard decides once whether the
 * game is played out, works out the outcome from the message and keeps the result back until the
 * piece reports through onLanded that it has come to rest.
 */
import { useCallback, useMemo, useState } from "react";
import { StyleSheet, Text, View } from "react-native";
import Animated, { ZoomIn } from "react-native-reanimated";
import { GameContent } from "../../model/content";
import { maybeEngine } from "../../sync/engineInUse";
import { fireConfetti } from "../../ui/Confetti";
import { triggerHaptic } from "../../ui/haptics";
import { Fonts } from "../../ui/theme";
import { isFresh, outcomeOf } from "../gameRules";
import type { MessageBodyProps } from "../messageProps";
import { WordsBody } from "../WordsBody";
import { Coin } from "./Coin";
import { Die } from "./Die";
import { gameHeading, gameName, gameResultText, waitingText } from "./gameWords";
import { Wheel } from "./Wheel";

/** A die, a coin or a wheel. What it shows follows from the message, so it is the same on every phone. */
export function GameBody(props: MessageBodyProps) {
  const { id, content } = props.message.row.message;
  // Content that doesn't parse gives undefined here instead of throwing. The memo also keeps the
  // parsed object the same between renders, which the memo for labels relies on.
  const game = useMemo(() => GameContent.safeParse(content).data, [content]);
  if (!game || isWheelWithoutOptions(game)) return <WordsBody {...props} />;
  // The key gives each message a card of its own. Without it, a row reused for another message
  // would keep the state of the game before.
  return <GameCard key={id} {...props} content={game} />;
}

/**
 * Both kinds draw one segment for each option, and the width of a segment is 360 divided by their
 * number.
 */
function isWheelWithoutOptions({ game, options = [] }: GameContent) {
  return (game === "wheel" || game === "whopays") && options.length === 0;
}

/** Ids of the messages that were played out: a row that comes into view once more doesn't begin again. */
const played = new Set<string>();

function GameCard({ message, look, content }: MessageBodyProps & { content: GameContent }) {
  const { row, meId, usersById } = message;
  const { id, senderId, serverTs } = row.message;
  const { game } = content;
  // Read once, so a game doesn't stop halfway when its message passes the age limit. The service's
  // clock is preferred because serverTs is compared with it; the phone's own clock stands in when
  // there is no engine.
  const [isRolling] = useState(() => {
    const now = maybeEngine()?.serverNow() ?? Date.now();
    return isFresh(serverTs, now) && !played.has(id);
  });
  // A game that isn't played out counts as landed from the start and shows its result at once.
  const [hasLanded, setLanded] = useState(!isRolling);
  const outcome = outcomeOf(id, serverTs, content);
  const nameOf = useCallback((userId: string) => gameName(userId, meId, usersById), [meId, usersById]);
  // For "whopays" the options are user ids and become names; for the wheel they are already words.
  // The memo matters because the disc is drawn again whenever it gets a new list.
  const labels = useMemo(() => {
    const { options = [] } = content;
    return game === "whopays" ? options.map(nameOf) : options;
  }, [content, game, nameOf]);

  // The id is noted only on landing, so a game that leaves the screen earlier can start over if it
  // is still fresh.
  const land = () => {
    played.add(id);
    setLanded(true);
    triggerHaptic("medium");
    if (game === "wheel" || game === "whopays") fireConfetti();
  };
  // The outcome is often known while the piece still moves; hasLanded keeps the words from giving
  // it away.
  const result = hasLanded && outcome !== null && gameResultText(content, outcome, meId, nameOf);
  const resultStyle = [styles.result, { color: look.text }];
  return (
    <View style={styles.card}>
      <Text style={[styles.heading, { color: look.meta }]}>
        {gameHeading(game, senderId === meId, nameOf(senderId))}
      </Text>
      <View style={styles.stage}>
        <Piece content={content} outcome={outcome} isRolling={isRolling} labels={labels} onLanded={land} />
      </View>
      <View accessibilityLiveRegion={isRolling ? "polite" : undefined} style={styles.foot}>
        {!result && <Text style={[styles.waiting, { color: look.meta }]}>{waitingText(game)}</Text>}
        {result && isRolling && (
          <Animated.Text entering={ZoomIn.springify().damping(12)} style={resultStyle}>
            {result}
          </Animated.Text>
        )}
        {/* It just stands there: many that fade in would slow down scrolling. */}
        {result && !isRolling && <Text style={resultStyle}>{result}</Text>}
      </View>
    </View>
  );
}

interface PieceProps {
  content: GameContent;
  outcome: number | null;
  isRolling: boolean;
  labels: readonly string[];
  onLanded: () => void;
}

/**
 * Outcomes count from 0 but faces from 1, so outcome 5 is the six. Null has to be passed on as
 * null: null + 1 would be 1 and show a face before there is a result.
 */
function Piece({ content, outcome, isRolling, labels, onLanded }: PieceProps) {
  const { game } = content;
  switch (game) {
    case "dice":
      return <Die value={outcome === null ? null : outcome + 1} rolling={isRolling} onLanded={onLanded} />;
    case "coin":
      return <Coin value={outcome} flipping={isRolling} onLanded={onLanded} />;
    default:
      return (
        <Wheel labels={labels} value={outcome} spinning={isRolling} size={WHEEL_SIZE} onLanded={onLanded} />
      );
  }
}

const WHEEL_SIZE = 190;

const styles = StyleSheet.create({
  card: { alignItems: "center", gap: 10, minWidth: 210, paddingTop: 2 },
  heading: { fontFamily: Fonts.medium, fontSize: 13, lineHeight: 17, textAlign: "center" },
  stage: { alignItems: "center", justifyContent: "center", minHeight: 80 },
  foot: { alignItems: "center", justifyContent: "center", minHeight: 26 },
  result: { fontFamily: Fonts.bold, fontSize: 18, lineHeight: 24, textAlign: "center" },
  waiting: { fontFamily: Fonts.medium, fontSize: 13, lineHeight: 18 },
});
