import { useEffect, useRef, useState } from "react";
import type { MessageBubbleProps } from "./messageProps";
import { reactsToDoubleTap } from "./rowRules";

const DOUBLE_TAP_MS = 300;
const REACTION_POP_MS = 700;

/** The second of two quick taps reacts. `popKey` is set while that is being shown, anew for each reaction. */
export function useDoubleTap(message: MessageBubbleProps) {
  const { row, onDoubleTap } = message;
  // With the message's id: the list may use the row for another message between two taps.
  const firstTap = useRef({ messageId: "", at: 0 });
  const [pop, setPop] = useState<{ messageId: string; key: number } | null>(null);

  useEffect(() => {
    if (!pop) return;
    const timer = setTimeout(() => setPop(null), REACTION_POP_MS);
    return () => clearTimeout(timer);
  }, [pop]);

  const onTap = () => {
    if (!reactsToDoubleTap(message)) return;
    const now = Date.now();
    const messageId = row.message.id;
    const isSecond = firstTap.current.messageId === messageId && now - firstTap.current.at < DOUBLE_TAP_MS;
    if (!isSecond) {
      firstTap.current = { messageId, at: now };
      return;
    }
    firstTap.current = { messageId: "", at: 0 };
    onDoubleTap?.(row);
    setPop({ messageId, key: now });
  };
  return { onTap, popKey: pop?.messageId === row.message.id ? pop.key : null };
}
