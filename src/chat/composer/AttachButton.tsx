/*
 * Offers what can be attached and takes a choice from the tap to its sheet or picker. The menu
 * closes first, then the send guard has its say, and only then does the chosen entry start. An
 * entry either brings a sheet, which is mounted here and shown by its key, or a function that does
 * the work itself. Between these steps the code waits for open sheets to settle, as each step may
 * open one of its own.
 */
import { useEffect, useState } from "react";
import Animated, { useAnimatedStyle, withTiming } from "react-native-reanimated";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { hasCamera } from "../../platform/hasCamera";
import { tell } from "../../ui/ask";
import { IconButton } from "../../ui/IconButton";
import { OnceWanted } from "../../ui/OnceWanted";
import { whenSheetsSettled } from "../../ui/sheets";
import { Timings, useTheme } from "../../ui/theme";
import { useInFront } from "../../ui/useInFront";
import { useChatControls } from "../chatControls";
import { useSendGuard } from "../security/sendGuard";
import { AttachMenu } from "./AttachMenu";
import { type AttachEntry, ENTRIES } from "./entries";

interface AttachButtonProps {
  /** Nobody else is in the chat. */
  alone: boolean;
  /**
   * Handed on to an entry's `choose` as `sendLater`.
   */
  onSchedule: () => void;
}

/** Opens the menu of what can be sent beside words, and sees each choice through. */
export function AttachButton({ alone, onSchedule }: AttachButtonProps) {
  const theme = useTheme();
  const controls = useChatControls();
  const guard = useSendGuard();
  const isInFront = useInFront();
  const [isMenuOpen, setMenuOpen] = useState(false);
  // Key of the entry whose sheet is open, so there can be only one at a time.
  const [sheet, setSheet] = useState<string | null>(null);
  // By 45 degrees the plus becomes a cross while the menu is open.
  const turning = useAnimatedStyle(() => ({
    transform: [{ rotate: withTiming(isMenuOpen ? "45deg" : "0deg", Timings.base) }],
  }));
  const seesCamera = useCamera();
  // An entry that says nothing of `isOffered` counts as offered. Both needs are tested as "needs
  // it and it isn't there", so an entry without needs always passes them.
  const entries = ENTRIES.attachMenu.filter(
    ({ needsOthers, needsCamera, isOffered = true }) =>
      isOffered && !(needsOthers && alone) && !(needsCamera && !seesCamera),
  );

  // The menu is a sheet too. It has to be gone before the guard can ask anything in another one.
  const choose = async (entry: AttachEntry) => {
    setMenuOpen(false);
    await whenSheetsSettled();
    guard.run(() => void start(entry));
  };
  const start = async (entry: AttachEntry) => {
    await whenSheetsSettled(); // the guard asks in one
    if (!isInFront()) return; // what opens now would seem to be for another chat
    // The field itself tells the two kinds of entry apart. With a sheet, the work goes on in there
    // and nothing is left to wait for.
    if ("Sheet" in entry) {
      setSheet(entry.key);
      return;
    }
    // Nobody awaits `start`, so a failing picker has to be reported here.
    try {
      await entry.choose({ controls, sendLater: onSchedule });
    } catch (error) {
      void tell(t("Could not attach"), errorMessage(error));
    }
  };

  return (
    <>
      <Animated.View style={turning}>
        <IconButton
          icon="add"
          variant="plain"
          iconSize={26}
          color={theme.textSecondary}
          haptic="selection"
          accessibilityLabel={t("Attach")}
          onPress={() => setMenuOpen(true)}
        />
      </Animated.View>
      <OnceWanted isWanted={isMenuOpen}>
        <AttachMenu
          visible={isMenuOpen}
          entries={entries}
          onClose={() => setMenuOpen(false)}
          onChoose={(entry) => void choose(entry)}
        />
      </OnceWanted>
      {entries.map(
        (entry) =>
          "Sheet" in entry && (
            <OnceWanted key={entry.key} isWanted={entry.key === sheet}>
              <entry.Sheet visible={entry.key === sheet} onClose={() => setSheet(null)} />
            </OnceWanted>
          ),
      )}
    </>
  );
}

/** Whether the device has one. Some computers don't. */
function useCamera(): boolean {
  // True until the device has answered, so the camera entries are there from the start and go only
  // if there turns out to be none.
  const [seesCamera, setSeesCamera] = useState(true);
  // Asked once for each mount.
  useEffect(() => void hasCamera().then(setSeesCamera), []);
  return seesCamera;
}
