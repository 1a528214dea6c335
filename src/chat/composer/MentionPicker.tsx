/*
 * Draws the list of people who fit the mention being typed, as a floating panel. It neither
 * searches nor handles keys: the owner supplies the candidates and the marked one, and `onPick`
 * reports a press. The entry for everyone travels in the same list as the people and is told apart
 * by its id, which changes its picture and its words.
 */
import { StyleSheet, View } from "react-native";
import Animated, { FadeInDown, FadeOutDown } from "react-native-reanimated";
import { t } from "../../foundation/i18n";
import { EVERYONE, type MentionCandidate } from "../../model/mentions";
import { Avatar } from "../../ui/Avatar";
import { Icon } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { ThemedText } from "../../ui/Text";
import { Radius, Shadow, Spacing, useTheme } from "../../ui/theme";

export interface PersonToMention extends MentionCandidate {
  avatarBlobId?: string | null;
}

interface MentionPickerProps {
  /**
   * Drawn in the order given. The user ids serve as keys, so no id may occur twice.
   */
  candidates: readonly PersonToMention[];
  /** The one that the Enter key takes. */
  marked?: PersonToMention;
  onPick: (candidate: PersonToMention) => void;
}

/**
 * Shared by the avatars and the circle for everyone, so that the names line up.
 */
const AVATAR_SIZE = 28;

export function MentionPicker({ candidates, marked, onPick }: MentionPickerProps) {
  const theme = useTheme();
  // An empty list removes the panel altogether, so no empty frame is left above the composer.
  if (candidates.length === 0) return null;
  return (
    <Animated.View
      entering={FadeInDown.duration(140)}
      exiting={FadeOutDown.duration(120)}
      style={[
        styles.panel,
        { backgroundColor: theme.background, borderColor: theme.border },
        { ...Shadow.soft, shadowColor: theme.shadow },
      ]}
    >
      {candidates.map((candidate) => {
        // Compared by id, so a copy of `EVERYONE` is recognised too.
        const isEveryone = candidate.userId === EVERYONE.userId;
        // The highlight compares objects, not ids: `marked` has to be the very object that stands
        // in `candidates`, and an equal copy would light up no row. For everyone, the label, the
        // name and the second line are translated phrases in place of the candidate's own name and
        // username.
        return (
          <PressableScale
            key={candidate.userId}
            accessibilityRole="button"
            accessibilityLabel={
              isEveryone ? t("Mention everyone") : t("Mention {name}", { name: candidate.name })
            }
            haptic="selection"
            onPress={() => onPick(candidate)}
            scaleTo={0.985}
            style={[styles.row, candidate === marked && { backgroundColor: theme.surface }]}
          >
            {isEveryone ? (
              <View style={[styles.everyone, { backgroundColor: theme.accentSoft }]}>
                <Icon name="people" size={16} color={theme.accent} />
              </View>
            ) : (
              <Avatar
                id={candidate.userId}
                name={candidate.name}
                size={AVATAR_SIZE}
                avatarBlobId={candidate.avatarBlobId}
              />
            )}
            <View style={styles.words}>
              <ThemedText type="bodyStrong" numberOfLines={1} style={styles.name}>
                {isEveryone ? t("Everyone") : candidate.name}
              </ThemedText>
              <ThemedText type="small" secondary numberOfLines={1}>
                {isEveryone ? t("@all · notifies the whole group") : `@${candidate.username}`}
              </ThemedText>
            </View>
          </PressableScale>
        );
      })}
    </Animated.View>
  );
}

/**
 * Half of `AVATAR_SIZE` as the radius, 14 for 28, turns the square for everyone into a circle.
 * Rows are at least 44 high to be easy to press and may grow when the username wraps below the
 * name. The panel stops at 480 so that it does not stretch across a wide window.
 */
const styles = StyleSheet.create({
  panel: {
    borderRadius: Radius.lg,
    borderWidth: StyleSheet.hairlineWidth,
    marginBottom: Spacing.two,
    maxWidth: 480,
    padding: Spacing.one,
  },
  row: {
    alignItems: "center",
    borderRadius: Radius.md,
    flexDirection: "row",
    gap: 10,
    minHeight: 44,
    paddingHorizontal: 10,
  },
  everyone: {
    alignItems: "center",
    borderRadius: AVATAR_SIZE / 2,
    height: AVATAR_SIZE,
    justifyContent: "center",
    width: AVATAR_SIZE,
  },
  // The second comes below where there is no room beside the name.
  words: {
    alignItems: "baseline",
    columnGap: 10,
    flex: 1,
    flexDirection: "row",
    flexWrap: "wrap",
    minWidth: 0,
  },
  name: { fontSize: 15 },
});
