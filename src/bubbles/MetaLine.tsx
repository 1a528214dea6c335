/*
 * Draws the small line of marks, time and receipt, and makes it the element through which a screen
 * reader hears and handles the message. The caller works out `meta` beforehand and gives the
 * colours: `color` paints the marks and words, while `readColor` goes to the receipt alone.
 * `messageActions` builds one list per render, from which come both the actions announced and the
 * functions run when one is chosen.
 */
import {
  type AccessibilityActionEvent,
  type StyleProp,
  StyleSheet,
  Text,
  View,
  type ViewStyle,
} from "react-native";
import { t } from "../foundation/i18n";
import { ROW_FOCUS } from "../platform/RowKeys";
import type { Color } from "../ui/colors";
import { Icon } from "../ui/Icon";
import { PressableScale } from "../ui/PressableScale";
import { Fonts } from "../ui/theme";
import { ExpiryBadge } from "./ExpiryBadge";
import { type MessageMeta, spokenMeta } from "./messageMeta";
import type { MessageBubbleProps } from "./messageProps";
import { ReceiptIcon } from "./ReceiptIcon";
import { LONG_PRESS_MS, nameOf, reactsToDoubleTap } from "./rowRules";

interface MetaLineProps {
  message: MessageBubbleProps;
  meta: MessageMeta;
  color: Color;
  readColor: Color;
  style?: StyleProp<ViewStyle>;
}

/** For screen readers it stands for the whole message, with what can be done with it. */
export function MetaLine({ message, meta, color, readColor, style }: MetaLineProps) {
  const { row, sender, onShowEdits, onLongPress } = message;
  return (
    <View
      accessible
      accessibilityLabel={spokenMeta(meta, nameOf(sender))}
      {...messageActions(message, meta)}
      style={[styles.line, style]}
    >
      {meta.isPinned && <Icon name="pin" size={11} color={color} />}
      {meta.isStarred && <Icon name="star" size={11} color={color} />}
      {meta.expiresAt !== null && (
        <ExpiryBadge expiresAt={meta.expiresAt} sentAt={meta.sentAt} color={color} />
      )}
      {meta.isEdited && (
        <PressableScale
          {...ROW_FOCUS}
          accessibilityRole="button"
          accessibilityLabel={t("Edited, show edit history")}
          hitSlop={TOUCH_MARGIN}
          delayLongPress={LONG_PRESS_MS}
          onLongPress={() => onLongPress(row)}
          onPress={() => onShowEdits(row)}
        >
          <Text style={[styles.text, { color }, styles.underlined]}>{t("edited")}</Text>
        </PressableScale>
      )}
      <Text style={[styles.text, { color }]}>{meta.time}</Text>
      {meta.receipt && <ReceiptIcon state={meta.receipt} color={color} readColor={readColor} />}
    </View>
  );
}

/**
 * Name, label and function sit in one entry, so an action cannot be announced without something to
 * run. An edited message that reacts to double taps gives longpress, react and edits, in that
 * order; one that is neither gives longpress alone.
 */
function messageActions(message: MessageBubbleProps, { isEdited }: MessageMeta) {
  // The default keeps `emoji` a string for the label when no emoji is set for double taps.
  const { row, onLongPress, onDoubleTap, onShowEdits, doubleTapEmoji: emoji = "" } = message;
  const actions = [{ name: "longpress", label: t("Message options"), run: () => onLongPress(row) }];
  if (reactsToDoubleTap(message)) {
    actions.push({ name: "react", label: t("React {emoji}", { emoji }), run: () => onDoubleTap?.(row) });
  }
  if (isEdited) {
    actions.push({ name: "edits", label: t("Show edit history"), run: () => onShowEdits(row) });
  }
  // The platform is given names and labels without `run`, and sends back just the name.
  return {
    accessibilityActions: actions.map(({ name, label }) => ({ name, label })),
    // The first entry with that name runs, so names must stay unique within the list; a name that
    // is not in it does nothing.
    onAccessibilityAction: ({ nativeEvent }: AccessibilityActionEvent) =>
      actions.find(({ name }) => name === nativeEvent.actionName)?.run(),
  };
}

/** Above it may be a link; below there is nothing but the edge of the bubble. */
const TOUCH_MARGIN = { bottom: 20, left: 10, right: 10, top: 10 };

/**
 * With `box-none` the line itself lets touches through while the edited button in it still takes
 * them; its words take none, which leaves the touch to the button.
 */
const styles = StyleSheet.create({
  // It may lie over the text, which takes the touches.
  line: { alignItems: "center", flexDirection: "row", gap: 4, pointerEvents: "box-none" },
  text: {
    pointerEvents: "none",
    fontFamily: Fonts.regular,
    fontSize: 11,
    fontVariant: ["tabular-nums"],
    lineHeight: 15,
  },
  underlined: { textDecorationLine: "underline" },
});
