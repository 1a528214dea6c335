/*
 * Draws the row of filters above the chat list and the message for a filter that matches nothing.
 * The chosen filter belongs to the caller: a press only reports the new one through onChange, and
 * the chips show whatever comes back as value.
 */
import { ScrollView, StyleSheet } from "react-native";
import { t } from "../../foundation/i18n";
import { EmptyState } from "../../ui/EmptyState";
import { PressableScale } from "../../ui/PressableScale";
import { ThemedText } from "../../ui/Text";
import { Fonts, Radius, Spacing, useTheme } from "../../ui/theme";
import { CHAT_FILTERS, type ChatFilter } from "./filterChats";

interface ChatFilterChipsProps {
  value: ChatFilter;
  onChange: (filter: ChatFilter) => void;
}

export function ChatFilterChips({ value, onChange }: ChatFilterChipsProps) {
  const theme = useTheme();
  // The row scrolls sideways, so long translations of the labels do not have to fit the width.
  return (
    <ScrollView
      horizontal
      accessibilityRole="tablist"
      showsHorizontalScrollIndicator={false}
      contentContainerStyle={styles.row}
    >
      {CHAT_FILTERS.map(({ id, label }) => {
        const isSelected = id === value;
        // The label is translated here, while drawing, and not in the list of filters. A press on
        // the selected chip reports the same filter again; it does not switch it off.
        return (
          <PressableScale
            key={id}
            accessibilityRole="tab"
            aria-selected={isSelected}
            haptic="selection"
            hitSlop={{ top: 5, bottom: 5 }}
            onPress={() => onChange(id)}
            style={[styles.chip, { backgroundColor: isSelected ? theme.accentSoft : theme.surface }]}
          >
            <ThemedText style={[styles.label, { color: isSelected ? theme.accent : theme.textSecondary }]}>
              {t(label)}
            </ThemedText>
          </PressableScale>
        );
      })}
    </ScrollView>
  );
}

interface FilterEmptyProps {
  filter: ChatFilter;
  /** In wide windows there is a right mouse button in place of a long press. */
  desktop: boolean;
}

/** Stands for the rows when a filter leaves none. */
export function FilterEmpty({ filter, desktop }: FilterEmptyProps) {
  // "all" has no case of its own and would get the words about groups, so the caller must show
  // something else for it, as ChatsList does.
  switch (filter) {
    case "unread":
      return (
        <EmptyState
          icon="mail-open-outline"
          title={t("No unread chats")}
          text={t("You are all caught up.")}
        />
      );
    case "favorites":
      return (
        <EmptyState
          icon="heart-outline"
          title={t("No favorites yet")}
          text={
            desktop
              ? t("Right-click a chat and choose Add to Favorites.")
              : t("Hold a chat and choose Add to Favorites.")
          }
        />
      );
    // Serves the groups filter. A filter added later lands here too until it has its own case.
    default:
      return (
        <EmptyState
          icon="people-outline"
          title={t("No groups yet")}
          text={t("The groups you are in show here.")}
        />
      );
  }
}

/**
 * A chip is at least 34 high; with the 5 that hitSlop adds above and below, it takes touches over
 * 44.
 */
const styles = StyleSheet.create({
  row: { gap: Spacing.two, paddingHorizontal: Spacing.three, paddingVertical: Spacing.two },
  chip: { borderRadius: Radius.pill, justifyContent: "center", minHeight: 34, paddingHorizontal: 14 },
  label: { fontFamily: Fonts.medium, fontSize: 14 },
});
