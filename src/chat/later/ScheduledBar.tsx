/*
 * Shows a pill while the chat has scheduled messages and opens the sheet that lists them. One live
 * query feeds both, so a message that is sent or deleted leaves the pill and the list together.
 * Choosing another time closes the list and hands the message to the schedule sheet through the
 * panels store.
 */
import { useState } from "react";
import { StyleSheet } from "react-native";
import Animated, { FadeIn, FadeOut } from "react-native-reanimated";
import { useDbQuery } from "../../db/liveQuery";
import { t } from "../../foundation/i18n";
import { whenLabel } from "../../ui/dates";
import { Icon } from "../../ui/Icon";
import { PressableScale } from "../../ui/PressableScale";
import { ThemedText } from "../../ui/Text";
import { Radius, Shadow, Spacing, useTheme } from "../../ui/theme";
import { useNow } from "../../ui/useNow";
import { useChatControls } from "../chatControls";
import { ScheduledSheet } from "./ScheduledSheet";
import { scheduledIn, textOf } from "./scheduledIn";

/** Above the composer while messages of this chat wait for their time. */
export function ScheduledBar() {
  const { id, panels } = useChatControls();
  const items = useDbQuery((db) => scheduledIn(db, id), [id], ["scheduled_messages"]);
  const [isOpen, setOpen] = useState(false);
  // Setting its own state while rendering makes React render again at once, and the condition is
  // false by then, so it can't loop. Without it the sheet would count as open after the last
  // message left, and the next scheduled one would bring it up unasked.
  if (isOpen && items.length === 0) setOpen(false);
  return (
    <>
      {items.length > 0 && <Pill items={items} onPress={() => setOpen(true)} />}
      <ScheduledSheet
        visible={isOpen}
        items={items}
        onClose={() => setOpen(false)}
        onMove={(item) => {
          // The list is closed first so that the two sheets don't stand open together.
          setOpen(false);
          panels.setState({ scheduleTarget: { mode: "move", id: item.id, text: textOf(item) } });
        }}
      />
    </>
  );
}

/**
 * Needs at least one item, since it reads the first one's time. That time is announced as the
 * next, so the list has to come with the earliest first.
 */
function Pill({ items, onPress }: { items: ReturnType<typeof scheduledIn>; onPress: () => void }) {
  const theme = useTheme();
  const now = useNow();
  // A failure takes the place of the next time and changes the icon and colour: three items with
  // one failed read "3 scheduled · 1 could not send".
  const failed = items.filter(({ failedAt }) => failedAt !== null).length;
  return (
    <Animated.View entering={FadeIn.duration(200)} exiting={FadeOut.duration(150)} style={styles.place}>
      <PressableScale
        accessibilityRole="button"
        accessibilityLabel={t("{length} scheduled messages", { length: items.length })}
        hitSlop={{ top: 4, bottom: 4 }}
        onPress={onPress}
        style={[
          styles.pill,
          { backgroundColor: theme.background, borderColor: theme.border },
          { ...Shadow.soft, shadowColor: theme.shadow },
        ]}
      >
        <Icon
          name={failed > 0 ? "alert-circle" : "time"}
          size={16}
          color={failed > 0 ? theme.danger : theme.accent}
        />
        <ThemedText type="small" numberOfLines={1} style={styles.words}>
          {t("{length} scheduled", { length: items.length })}
          <ThemedText type="small" secondary style={failed > 0 && { color: theme.danger }}>
            {failed > 0
              ? t(" · {failed} could not send", { failed })
              : t(" · next {value}", { value: whenLabel(new Date(items[0].sendAt), new Date(now)) })}
          </ThemedText>
        </ThemedText>
        <Icon name="chevron-forward" size={14} color={theme.textTertiary} />
      </PressableScale>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  place: { alignItems: "center", paddingBottom: Spacing.two, paddingHorizontal: Spacing.three },
  pill: {
    alignItems: "center",
    borderRadius: Radius.pill,
    borderWidth: StyleSheet.hairlineWidth,
    flexDirection: "row",
    gap: Spacing.two,
    maxWidth: "100%",
    minHeight: 36,
    paddingHorizontal: 14,
  },
  words: { flexShrink: 1 },
});
