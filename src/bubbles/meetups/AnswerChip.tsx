/*
 * Draws one possible answer to a meetup as a pill with emoji, label and the faces of those who
 * gave it. It keeps no state: a tap calls onPress, and the chosen look changes when isChosen comes
 * back different. Once isDone is set, the Pressable is disabled, which stops the long press along
 * with the tap.
 */
import { Pressable, StyleSheet, Text, View } from "react-native";
import type { RSVP_OPTIONS } from "../../foundation/rules/meetupRules";
import { ROW_FOCUS } from "../../platform/RowKeys";
import { Avatar } from "../../ui/Avatar";
import { triggerHaptic } from "../../ui/haptics";
import { Fonts, Radius } from "../../ui/theme";
import type { MessageBodyProps } from "../messageProps";
import { LONG_PRESS_MS } from "../rowRules";

interface AnswerChipProps extends Pick<MessageBodyProps, "message" | "look"> {
  option: (typeof RSVP_OPTIONS)[number];
  /**
   * Their order decides whose faces are shown; those past MOST_FACES are just counted.
   */
  userIds: string[];
  isChosen: boolean;
  /** Nobody answers any more. */
  isDone: boolean;
  onPress: () => void;
}

const FACE = 16;
const OVERLAP = 5;
const MOST_FACES = 3;

export function AnswerChip({ option, message, look, userIds, isChosen, isDone, onPress }: AnswerChipProps) {
  const { row, isMine, usersById, onLongPress } = message;
  const chipActiveColor = isMine ? "rgba(255,255,255,0.34)" : "rgba(124,108,255,0.32)";
  // Zero or negative while there are faces enough, hence the check before it is drawn. Five people
  // give three faces and "+2".
  const rest = userIds.length - MOST_FACES;
  const answer = () => {
    triggerHaptic("selection");
    onPress();
  };
  // The spoken label carries the full count, not the number of faces, and leaves it out when
  // nobody chose this answer. In the style, being done outweighs being pressed.
  return (
    <Pressable
      {...ROW_FOCUS}
      accessibilityRole="button"
      accessibilityState={{ selected: isChosen, disabled: isDone }}
      accessibilityLabel={userIds.length > 0 ? `${option.label}, ${userIds.length}` : option.label}
      disabled={isDone}
      delayLongPress={LONG_PRESS_MS}
      onLongPress={() => onLongPress(row)}
      onPress={answer}
      style={({ pressed }) => [
        styles.chip,
        {
          backgroundColor: isChosen ? chipActiveColor : look.card,
          opacity: isDone ? 0.6 : pressed ? 0.85 : 1,
        },
      ]}
    >
      <Text style={[styles.label, { color: look.text }]}>{option.emoji}</Text>
      <Text numberOfLines={1} style={[styles.label, styles.words, { color: look.text }]}>
        {option.label}
      </Text>
      {userIds.length > 0 && (
        <View style={styles.faces}>
          {userIds.slice(0, MOST_FACES).map((userId, place) => {
            // The map may not hold this person. The face is then drawn with "?" as its name and
            // without a picture, so the count still adds up.
            const user = usersById.get(userId);
            return (
              <Avatar
                key={userId}
                id={userId}
                name={user?.displayName ?? "?"}
                avatarBlobId={user?.avatarBlobId}
                size={FACE}
                style={place > 0 && styles.nextFace}
              />
            );
          })}
          {rest > 0 && <Text style={[styles.rest, { color: look.text }]}>{`+${rest}`}</Text>}
        </View>
      )}
    </Pressable>
  );
}

/**
 * Only the words may shrink, so a long label is cut to one line before emoji and faces give way.
 * From the second face on, the negative margin slides each over the one before.
 */
const styles = StyleSheet.create({
  chip: {
    alignItems: "center",
    borderRadius: Radius.pill,
    flexDirection: "row",
    gap: 5,
    minHeight: 34,
    paddingHorizontal: 11,
    paddingVertical: 6,
  },
  label: { fontFamily: Fonts.semibold, fontSize: 13, lineHeight: 18 },
  words: { flexShrink: 1 },
  faces: { alignItems: "center", flexDirection: "row" },
  nextFace: { marginLeft: -OVERLAP },
  rest: { fontFamily: Fonts.semibold, fontSize: 11, lineHeight: 16, marginLeft: 3 },
});
