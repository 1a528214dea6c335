import "./messageArea.css";
import { type GestureResponderEvent, StyleSheet, Text, View } from "react-native";
import { t } from "../foundation/i18n";
import type { MessageAreaProps } from "../platform/contracts";
import { ROW_FOCUS } from "../platform/RowKeys";
import { Radius, useTheme } from "../ui/theme";

// The browser build passes them on as data-message-area and data-message-options.
const AREA = { dataSet: { messageArea: "" } };
const OPTIONS = { dataSet: { messageOptions: "" } };

/** Around a message: the right mouse button, and a button beside it for mice, keys and screen readers. */
export function MessageArea({ label, side, onOpen, children, ...view }: MessageAreaProps) {
  const theme = useTheme();
  if (label === null) return <View {...view}>{children}</View>;
  const menu = {
    onContextMenu(event: { nativeEvent: MouseEvent; preventDefault(): void }) {
      if (isByFinger(event.nativeEvent) || wantsOwnMenu(event.nativeEvent.target)) return;
      event.preventDefault();
      onOpen();
    },
  };
  return (
    <View {...AREA} {...menu} {...view}>
      {children}
      {/* One element: there is one beside each message. */}
      <Text
        {...OPTIONS}
        {...ROW_FOCUS}
        accessibilityRole="button"
        aria-haspopup="dialog"
        aria-label={`${t("Message options")}: ${label}`}
        onPress={onOpen}
        style={[
          styles.options,
          { [side]: -BUTTON_ROOM },
          { backgroundColor: theme.surface, color: theme.textSecondary },
        ]}
      >
        •••
      </Text>
    </View>
  );
}

/** A mouse marks words where a finger taps or holds. */
export function isByMouse({ nativeEvent }: GestureResponderEvent): boolean {
  const { type, pointerType } = nativeEvent as unknown as PointerEvent;
  return pointerType === "mouse" || type.startsWith("mouse");
}

/** The message answers to it itself. */
function isByFinger(event: MouseEvent): boolean {
  return event instanceof PointerEvent && event.pointerType === "touch";
}

/** The browser's menu copies links and marked words. */
function wantsOwnMenu(target: EventTarget | null): boolean {
  return !window.getSelection()?.isCollapsed || (target instanceof Element && target.closest("a") !== null);
}

const SIZE = 28;
const GAP = 6;
const BUTTON_ROOM = SIZE + GAP;

const styles = StyleSheet.create({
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
});
