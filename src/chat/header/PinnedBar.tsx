/*
 * Shows the pinned messages of a chat one at a time in a bar, with a rail of ticks for the place
 * among them. A tap jumps to the pin on show and moves on, so repeated taps go through them all
 * and start again. A long press or the list button opens the sheet with every pin, which is also
 * the only place that gets onUnpin.
 */
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import Animated, { FadeIn, FadeOut } from "react-native-reanimated";
import { t } from "../../foundation/i18n";
import { Icon } from "../../ui/Icon";
import { IconButton } from "../../ui/IconButton";
import { PressableScale } from "../../ui/PressableScale";
import { ThemedText } from "../../ui/Text";
import { TopBar } from "../../ui/TopBar";
import { Spacing, useTheme } from "../../ui/theme";
import { type PinnedItem, PinnedSheet, pinPreview } from "./PinnedSheet";

interface PinnedBarProps {
  /** Newest pin first, at least one. */
  items: readonly PinnedItem[];
  onJump: (messageId: string) => void;
  /** Absent when the person may not unpin. */
  onUnpin?: (messageId: string) => void;
}

/** Shows one pin at a time; each tap goes to it and moves on to the next. */
export function PinnedBar({ items, onJump, onUnpin }: PinnedBarProps) {
  const theme = useTheme();
  // A place in items and not a message's id, so it has to be checked against the length whenever
  // the list changes.
  const [current, setCurrent] = useState(0);
  const [isListOpen, setListOpen] = useState(false);
  // A pin that went away may have been the last one.
  const index = current < items.length ? current : 0;
  // Setting state while rendering makes React render again at once; the condition ends that after
  // one round. Without it the old place would come back as soon as the list grew again.
  if (index !== current) setCurrent(index);
  // An empty list would throw here, which is why the caller must pass at least one pin.
  const { message } = items[index];
  const preview = pinPreview(message);
  // The text's key is the message's id, so another pin mounts a new view and the fades play; with
  // the same key the words would just change.
  return (
    <>
      <TopBar style={styles.bar}>
        <PressableScale
          accessibilityRole="button"
          accessibilityLabel={t("Pinned message: {value}", { value: preview })}
          scaleTo={1}
          onPress={() => {
            onJump(message.id);
            // Counted from the corrected index and wrapped at the end: three pins go 0, 1, 2 and 0
            // again, and a single one stays at 0.
            setCurrent((index + 1) % items.length);
          }}
          onLongPress={() => setListOpen(true)}
          style={styles.shown}
        >
          <View style={styles.rail}>
            {items.map(({ pin }, place) => (
              <View
                key={pin.messageId}
                style={[styles.tick, { backgroundColor: place === index ? theme.accent : theme.border }]}
              />
            ))}
          </View>
          <Icon name="pin" size={16} color={theme.accent} />
          <Animated.View
            key={message.id}
            entering={FadeIn.duration(180)}
            exiting={FadeOut.duration(120)}
            style={styles.lines}
          >
            <ThemedText type="caption" style={{ color: theme.accent }}>
              {items.length > 1
                ? t("Pinned · {value} of {length}", { value: index + 1, length: items.length })
                : t("Pinned message")}
            </ThemedText>
            <ThemedText type="small" numberOfLines={1}>
              {preview}
            </ThemedText>
          </Animated.View>
        </PressableScale>
        <IconButton
          icon="list"
          variant="plain"
          iconSize={20}
          color={theme.textSecondary}
          accessibilityLabel={t("Pinned messages")}
          onPress={() => setListOpen(true)}
        />
      </TopBar>
      <PinnedSheet
        visible={isListOpen}
        items={items}
        onJump={onJump}
        onUnpin={onUnpin}
        onClose={() => setListOpen(false)}
      />
    </>
  );
}

/**
 * The rail stretches to the bar's height and its ticks share that, up to 16 points each, so more
 * pins make shorter ticks.
 */
const styles = StyleSheet.create({
  bar: {
    alignItems: "center",
    flexDirection: "row",
    minHeight: 52,
    paddingRight: Spacing.one,
  },
  shown: {
    alignItems: "center",
    alignSelf: "stretch",
    flex: 1,
    flexDirection: "row",
    gap: 10,
    paddingLeft: Spacing.three,
    paddingVertical: Spacing.two,
  },
  rail: { alignSelf: "stretch", gap: 2, justifyContent: "center" },
  // Without a height of their own: ten of them must not make the bar higher.
  tick: { borderRadius: 2, flex: 1, maxHeight: 16, width: 3 },
  lines: { flex: 1 },
});
