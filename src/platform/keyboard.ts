import { KeyboardEvents } from "react-native-keyboard-controller";
import type { Keyboard } from "./contracts";

/**
 * The system's own events miss a keyboard that opens over a sheet, which is a window of its own. "Will" starts
 * the movement together with the keyboard; "Did" alone comes when its height was corrected later.
 */
const EVENTS = ["keyboardWillShow", "keyboardDidShow", "keyboardWillHide", "keyboardDidHide"] as const;

export const keyboard: Keyboard = {
  onChange(listener) {
    let known: number | null = null;
    const subscriptions = EVENTS.map((name) =>
      KeyboardEvents.addListener(name, (event) => {
        const covered = name.endsWith("Hide") ? 0 : event.height;
        if (covered === known) return;
        known = covered;
        listener({ covered, duration: event.duration });
      }),
    );
    return () => {
      for (const subscription of subscriptions) subscription.remove();
    };
  },
};
