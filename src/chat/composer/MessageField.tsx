/*
 * Draws the composer's text field over a `Writing` store. The store's text and placed selection
 * flow down into the input, and what the person types or selects goes back through `writing.type`
 * and `writing.select`. Where messages expire, the label changes and a timer stands beside the
 * input.
 */
import { type ComponentRef, type RefObject, useEffect } from "react";
import { StyleSheet, type TextInput, View } from "react-native";
import { useStore } from "zustand";
import { formatExpiry } from "../../bubbles/expiry";
import { t } from "../../foundation/i18n";
import type { WritingKey } from "../../platform/contracts";
import { retype } from "../../platform/retype";
import { WritingField } from "../../platform/WritingField";
import { Icon } from "../../ui/Icon";
import { Fonts, Spacing, useTheme } from "../../ui/theme";
import type { Writing } from "./Writing";

interface MessageFieldProps {
  ref: RefObject<ComponentRef<typeof TextInput> | null>;
  writing: Writing;
  /** How long messages last in the chat. */
  expireSeconds: number | null;
  /** Something else has its place for now. */
  isAway: boolean;
  onKey: (key: WritingKey) => boolean;
}

export function MessageField({ ref, writing, expireSeconds, isAway, onKey }: MessageFieldProps) {
  const theme = useTheme();
  // Each value has its own selector, so a caret move that only changes `selection` in the store
  // doesn't draw the field again.
  const text = useStore(writing.state, (state) => state.text);
  const placedSelection = useStore(writing.state, (state) => state.placedSelection);
  // Store listeners run inside `setState`, ahead of the next render. Typed text comes with a null
  // `placedSelection`, so only texts that bring their own selection are retyped. The effect
  // returns the unsubscribe function, which runs when `writing` changes or the field goes.
  useEffect(
    // Before React draws the field: it would leave the browser nothing to undo.
    () => writing.state.subscribe((state) => state.placedSelection && retype(ref.current, state.text)),
    [writing, ref],
  );
  // Both null and 0 count as messages that stay.
  const label = expireSeconds ? t("Disappearing message") : t("Message");
  // Away, the field is hidden by its style and not left out, so the input stays mounted and keeps
  // its ref.
  return (
    <View
      style={[
        styles.field,
        { backgroundColor: theme.surface, borderColor: theme.border },
        isAway && styles.away,
      ]}
    >
      {expireSeconds ? (
        <View
          accessible
          accessibilityRole="image"
          accessibilityLabel={t("Disappearing messages: {value}", { value: formatExpiry(expireSeconds) })}
          style={styles.timer}
        >
          <Icon name="timer-outline" size={18} color={theme.textTertiary} />
        </View>
      ) : null}
      <WritingField
        ref={ref}
        accessibilityLabel={label}
        placeholder={label}
        placeholderTextColor={theme.textTertiary}
        value={text}
        selection={placedSelection ?? undefined}
        onChangeText={(typed) => writing.type(typed)}
        onSelectionChange={({ nativeEvent }) => writing.select(nativeEvent.selection)}
        onKey={onKey}
        style={[styles.input, expireSeconds ? styles.besideTimer : null, { color: theme.text }]}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  field: {
    borderRadius: 22,
    borderWidth: StyleSheet.hairlineWidth,
    flex: 1,
    flexDirection: "row",
    minHeight: 44,
    minWidth: 0,
  },
  away: { display: "none" },
  timer: { alignSelf: "flex-end", justifyContent: "center", height: 42, paddingLeft: 12 },
  input: {
    flex: 1,
    fontFamily: Fonts.regular,
    fontSize: 16,
    lineHeight: 22,
    maxHeight: 140,
    minHeight: 40,
    minWidth: 0,
    paddingHorizontal: 14,
    paddingVertical: 10,
  },
  // Or its placeholder takes a second line on most phones.
  besideTimer: { paddingLeft: Spacing.one },
});
