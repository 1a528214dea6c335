import "./messageSurface.css";
import { type GestureResponderEvent, type PointerEvent, StyleSheet, Text, View } from "react-native";
import { t } from "../foundation/i18n";
import { followPress } from "../platform/followFinger.web";
import { ROW_FOCUS } from "../platform/RowKeys";
import { Radius, useTheme } from "../ui/theme";
import type { MessageBubbleProps, MessageSurfaceProps } from "./messageProps";
import { briefText } from "./messageText";
import { ReactionPop } from "./ReactionPop";
import { LONG_PRESS_MS } from "./rowRules";
import { useDoubleTap } from "./useDoubleTap";

// The browser build passes them on as data-message and data-message-options.
const MESSAGE = { dataSet: { message: "" } };
const OPTIONS = { dataSet: { messageOptions: "" } };

/**
 * The part of a message that fingers hold for its options and tap twice for a reaction. Mice have their right button,
 * and a button beside it, like keys and screen readers. By hand: a `Pressable` in each row slows down scrolling.
 */
export function MessageSurface({ message, style, children }: MessageSurfaceProps) {
  const theme = useTheme();
  const { row, isMine, selecting, onLongPress, doubleTapEmoji } = message;
  const { onTap, popKey } = useDoubleTap(message);
  const openOptions = () => onLongPress(row);
  // For the style sheet.
  const colors = { "--ground": theme.surface, "--ink": theme.textSecondary } as object;
  const touches = !selecting && {
    onPointerDown(event: PointerEvent) {
      if (isOnControl(event)) return;
      followPress(event.nativeEvent, { holdMs: LONG_PRESS_MS, onTap, onHold: openOptions });
    },
    onContextMenu(event: { nativeEvent: MouseEvent; preventDefault(): void }) {
      if (isByFinger(event.nativeEvent) || wantsOwnMenu(event.nativeEvent.target)) return;
      event.preventDefault();
      openOptions();
    },
  };
  return (
    <View {...MESSAGE} {...touches} style={[styles.surface, style]}>
      {children}
      {!selecting && (
        // One element: there is one beside each message.
        <Text
          {...OPTIONS}
          {...ROW_FOCUS}
          accessibilityRole="button"
          aria-haspopup="dialog"
          aria-label={`${t("Message options")}: ${shortTextOf(message)}`}
          onPress={openOptions}
          style={[styles.options, isMine ? styles.onLeft : styles.onRight, colors]}
        >
          •••
        </Text>
      )}
      {popKey !== null && doubleTapEmoji && <ReactionPop key={popKey} emoji={doubleTapEmoji} />}
    </View>
  );
}

/** A mouse marks words where a finger taps or holds. */
export function isByMouse({ nativeEvent }: GestureResponderEvent): boolean {
  const { type, pointerType } = nativeEvent as unknown as globalThis.PointerEvent;
  return pointerType === "mouse" || type.startsWith("mouse");
}

/** Links, quotes and the like answer to fingers themselves. */
function isOnControl({ target, currentTarget: message }: PointerEvent): boolean {
  const control = target instanceof Element && target.closest("[tabindex]");
  return control instanceof Element && message instanceof Element && message.contains(control);
}

/** The message answers to it itself. */
function isByFinger(event: MouseEvent): boolean {
  return event instanceof globalThis.PointerEvent && event.pointerType === "touch";
}

/** The browser's menu copies links and marked words. */
function wantsOwnMenu(target: EventTarget | null): boolean {
  return !window.getSelection()?.isCollapsed || (target instanceof Element && target.closest("a") !== null);
}

function shortTextOf({ row: { message } }: MessageBubbleProps): string {
  const isSealed = message.undecryptable && message.deletedAt === null;
  return isSealed ? t("Waiting for this message") : briefText(message);
}

const SIZE = 28;
const GAP = 6;

const styles = StyleSheet.create({
  surface: { maxWidth: "100%" },
  options: {
    borderRadius: Radius.pill,
    cursor: "pointer",
    fontSize: 8,
    height: SIZE,
    letterSpacing: 1,
    lineHeight: SIZE,
    marginTop: -SIZE / 2,
    position: "absolute",
    textAlign: "center",
    top: "50%",
    userSelect: "none",
    width: SIZE,
  },
  onLeft: { left: -SIZE - GAP },
  onRight: { right: -SIZE - GAP },
});
