import { StyleSheet, View } from "react-native";
import Animated, { FadeInDown, FadeOut, LinearTransition } from "react-native-reanimated";
import type { User } from "../db/peopleQueries";
import { t } from "../foundation/i18n";
import { ContextMenuArea } from "../platform/ContextMenuArea";
import { ROW_FOCUS } from "../platform/RowKeys";
import { Avatar } from "../ui/Avatar";
import { Icon } from "../ui/Icon";
import { PressableScale } from "../ui/PressableScale";
import { ThemedText } from "../ui/Text";
import { Radius, useTheme } from "../ui/theme";
import type { PlanItem } from "./planQueries";
import { firstName } from "./usePlanPeople";

interface ChecklistRowProps {
  item: PlanItem;
  people: readonly User[];
  meId: string;
  onToggle?: () => void;
  /** For what else can be done with it. */
  onChoose?: () => void;
}

const HOLD_MS = 300;

export function ChecklistRow({ item, people, meId, onToggle, onChoose }: ChecklistRowProps) {
  const theme = useTheme();
  const isDone = item.doneAt !== null;
  const assignee = people.find(({ id }) => id === item.assigneeId);
  const doer = isDone ? people.find(({ id }) => id === item.doneBy) : undefined;
  return (
    <Animated.View
      entering={FadeInDown.duration(180)}
      exiting={FadeOut.duration(140)}
      layout={LinearTransition.springify().damping(20)}
    >
      <ContextMenuArea onOpen={() => onChoose?.()}>
        <PressableScale
          accessibilityRole="checkbox"
          accessibilityState={{ checked: isDone, disabled: !onToggle }}
          aria-checked={isDone}
          aria-keyshortcuts={onChoose && "Shift+F10"}
          accessibilityLabel={item.text}
          {...ROW_FOCUS}
          disabled={!onToggle}
          haptic="selection"
          scaleTo={1}
          dimTo={0.8}
          delayLongPress={HOLD_MS}
          onLongPress={onChoose}
          onPress={onToggle}
          style={[styles.row, { backgroundColor: theme.surface }]}
        >
          <View
            style={[
              styles.box,
              isDone
                ? { backgroundColor: theme.success, borderColor: theme.success }
                : { borderColor: theme.textTertiary },
            ]}
          >
            {isDone && <Icon name="checkmark" size={16} color="#FFFFFF" />}
          </View>
          <View style={styles.words}>
            <ThemedText tertiary={isDone} style={isDone && styles.struck}>
              {item.text}
            </ThemedText>
            {doer && (
              <ThemedText type="caption" tertiary>
                {doer.id === meId ? t("Done by you") : t("Done by {name}", { name: firstName(doer) })}
              </ThemedText>
            )}
          </View>
          {assignee && (
            <Avatar
              id={assignee.id}
              name={assignee.displayName}
              size={24}
              avatarBlobId={assignee.avatarBlobId}
            />
          )}
        </PressableScale>
      </ContextMenuArea>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  row: {
    alignItems: "center",
    borderRadius: Radius.md,
    flexDirection: "row",
    gap: 12,
    minHeight: 52,
    paddingHorizontal: 14,
    paddingVertical: 10,
  },
  box: {
    alignItems: "center",
    borderRadius: 8,
    borderWidth: 2,
    height: 26,
    justifyContent: "center",
    width: 26,
  },
  words: { flex: 1, minWidth: 0 },
  struck: { textDecorationLine: "line-through" },
});
