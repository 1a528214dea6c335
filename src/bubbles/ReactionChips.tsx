/*
 * Gathers a message's reactions into one chip per emoji and reports a press by its emoji; the
 * chips change once new `reactions` come in. The one state kept is the set of emoji seen at the
 * first render, which decides what zooms in. Another message shown by the same instance would be
 * measured against the old set, hence the key.
 */
import { useState } from "react";
import { StyleSheet, Text, View } from "react-native";
import Animated, { ZoomIn } from "react-native-reanimated";
import type { Reaction } from "../db/messageQueries";
import { t } from "../foundation/i18n";
import { groupReactions, type ReactionGroup, reactionLabel } from "../foundation/rules/reactionRules";
import { ROW_FOCUS } from "../platform/RowKeys";
import { PressableScale } from "../ui/PressableScale";
import { Fonts, Radius, useTheme } from "../ui/theme";

interface ReactionChipsProps {
  reactions: Reaction[];
  meId: string;
  alignEnd: boolean;
  onPress: (emoji: string) => void;
}

/** One chip for each emoji, the one used first in front. Needs the message's id as its key. */
export function ReactionChips({ reactions, meId, alignEnd, onPress }: ReactionChipsProps) {
  // With a thumb at the first render and a heart added later, only the heart is new. An emoji that
  // was there at first, goes and comes back makes no entrance, as the set never changes.
  const groups = groupReactions(reactions, meId);
  // Those that come later make an entrance; scrolling to a message is none.
  const [shownFirst] = useState(() => new Set(groups.map(({ emoji }) => emoji)));
  // Has to stay below `useState`: hooks must run in the same order at each render, and the list
  // can go from empty to filled. An instance that begins empty treats each later emoji as new.
  if (groups.length === 0) return null;
  return (
    <View style={[styles.chips, alignEnd && styles.atEnd]}>
      {groups.map((group) => (
        <Chip
          key={group.emoji}
          group={group}
          isNew={!shownFirst.has(group.emoji)}
          onPress={() => onPress(group.emoji)}
        />
      ))}
    </View>
  );
}

interface ChipProps {
  group: ReactionGroup;
  isNew: boolean;
  onPress: () => void;
}

/**
 * The outer view carries the entrance and the solid ground, the inner one the press and the tint.
 * Chips are keyed by emoji, so a changed count updates the chip in place and does not play the
 * entrance again.
 */
function Chip({ group, isNew, onPress }: ChipProps) {
  const theme = useTheme();
  // A count of 1 shows the emoji alone, 3 shows the emoji and "3". `mine` sets the spoken state,
  // the hint and the colours together, so they cannot disagree.
  const { emoji, count, mine } = group;
  return (
    <Animated.View
      entering={isNew ? ZoomIn.springify().damping(14) : undefined}
      style={[styles.ground, { backgroundColor: theme.surface }]}
    >
      <PressableScale
        {...ROW_FOCUS}
        accessibilityRole="button"
        accessibilityState={{ selected: mine }}
        aria-pressed={mine}
        accessibilityLabel={reactionLabel(group)}
        accessibilityHint={mine ? t("Takes your reaction back") : t("Reacts the same")}
        hitSlop={TOUCH_MARGIN}
        onPress={onPress}
        style={[
          styles.chip,
          { borderColor: theme.border },
          mine && { backgroundColor: theme.accentSoft, borderColor: theme.accent },
        ]}
      >
        <Text style={[styles.text, { color: theme.text }]}>{count > 1 ? `${emoji} ${count}` : emoji}</Text>
      </PressableScale>
    </Animated.View>
  );
}

/** Wider below, where no text is. */
const TOUCH_MARGIN = { bottom: 12, left: 4, right: 4, top: 6 };

const styles = StyleSheet.create({
  chips: { flexDirection: "row", flexWrap: "wrap", gap: 4, marginBottom: 4, marginTop: 3 },
  atEnd: { justifyContent: "flex-end" },
  // The soft accent lets through what is behind it, and that may be a picture.
  ground: { borderRadius: Radius.pill },
  chip: {
    borderRadius: Radius.pill,
    borderWidth: 1,
    minWidth: 38,
    alignItems: "center",
    paddingHorizontal: 8,
    paddingVertical: 4,
  },
  text: { fontFamily: Fonts.medium, fontSize: 13, fontVariant: ["tabular-nums"], lineHeight: 18 },
});
