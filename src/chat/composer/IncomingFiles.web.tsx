/*
 * Receives files dropped on the chat or pasted into it in the browser and attaches them. One
 * watcher is set up when the component appears; it asks `isHere` whether an event belongs to this
 * chat, switches the overlay through `setOver`, and hands the data to `take`. An invisible column
 * stays in place the whole time, because its edges tell where the chat lies.
 */
import { type ComponentRef, useEffect, useEffectEvent, useRef, useState } from "react";
import { View, type ViewStyle } from "react-native";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { tell } from "../../ui/ask";
import { useIsFrontWindow } from "../../ui/frontWindow";
import { Icon } from "../../ui/Icon";
import { useTheme } from "../../ui/theme";
import { useInFront } from "../../ui/useInFront";
import { useChatControls, useChatFacts } from "../chatControls";
import { useSendGuard } from "../security/sendGuard";
import { attachFiles } from "./attachFiles.web";
import { filesIn, watchIncomingFiles } from "./watchIncomingFiles.web";

/** Takes what is dropped on the chat or pasted into it, and shows where it would go. */
export function IncomingFiles() {
  const theme = useTheme();
  const controls = useChatControls();
  const { title } = useChatFacts();
  const guard = useSendGuard();
  const isPageInFront = useInFront();
  const isWindowInFront = useIsFrontWindow();
  const column = useRef<ComponentRef<typeof View>>(null);
  const [isOver, setOver] = useState(false);

  // An effect event sees the latest controls and front state although the watcher is set up only
  // once. For a column from 300 to 900, an x of 250 is refused and 900 is accepted. Null means
  // there is no position to compare, and only the earlier checks count.
  const isHere = useEffectEvent((x: number | null) => {
    if (!isPageInFront() || !isWindowInFront() || !(column.current instanceof HTMLElement)) return false;
    if (controls.panels.getState().editing) return false; // it would go out as a message of its own
    const { left, right } = column.current.getBoundingClientRect();
    return x === null || (x >= left && x <= right);
  });
  const take = useEffectEvent((data: DataTransfer) => {
    // The files are taken out at once, before the guard runs, since a browser empties a
    // `DataTransfer` when its event is over.
    const files = filesIn(data);
    if (files.length === 0) return;
    guard.run(() => {
      // Attaching goes on after this returns, so a failure is caught here and told to the user
      // instead of being lost.
      attachFiles(controls, title, files).catch((error) => tell(t("Could not attach"), errorMessage(error)));
    });
  });
  // The empty list sets the watcher up once; what it returns is React's cleanup.
  useEffect(
    () => watchIncomingFiles({ isHere: (x) => isHere(x), onOver: setOver, onFiles: (data) => take(data) }),
    [],
  );

  return (
    <View ref={column} style={COLUMN}>
      {isOver && (
        <View style={[OVERLAY, { backgroundColor: theme.accentSoft, borderColor: theme.accent }]}>
          <Icon name="cloud-upload-outline" size={48} color={theme.accent} />
        </View>
      )}
    </View>
  );
}

/**
 * Lets the pointer through, so neither the column nor the overlay gets in the way of the chat
 * below.
 */
const COLUMN: ViewStyle = { pointerEvents: "none" };
/** From the composer up over the whole chat. */
const OVERLAY: ViewStyle = {
  alignItems: "center",
  borderStyle: "dashed",
  borderWidth: 2,
  bottom: 0,
  justifyContent: "center",
  left: 0,
  position: "absolute",
  right: 0,
  top: "-100vh" as unknown as number,
};
