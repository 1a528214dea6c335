import { createContext, useContext, useMemo } from "react";
import { usePrefsStore } from "../foundation/prefs";
import { isAccentName } from "../foundation/rules/accentNames";
import { ACCENTS } from "../ui/accents";
import type { Color } from "../ui/colors";
import { useScheme } from "../ui/theme";

/** How one chat draws its bubbles. */
export interface BubbleStyle {
  /** Behind own messages, from the upper left to the lower right; null: the theme's. */
  gradient: readonly [Color, Color] | null;
  /** Under the gradient; null: the theme's. */
  solid: Color | null;
  textScale: number;
}

export const BubbleStyleContext = createContext<BubbleStyle>({ gradient: null, solid: null, textScale: 1 });

export function useBubbleStyle(): BubbleStyle {
  return useContext(BubbleStyleContext);
}

/** What to provide around the messages of a chat. A new object draws every bubble again. */
export function useChatBubbleStyle(conversationId: string): BubbleStyle {
  const scheme = useScheme();
  const accent = usePrefsStore(({ bubbleColors }) => bubbleColors[conversationId]);
  const textScale = usePrefsStore((prefs) => prefs.textScale);
  return useMemo(() => {
    if (accent === undefined || !isAccentName(accent)) return { gradient: null, solid: null, textScale };
    const { gradientStart, gradientEnd, bubbleOut } = ACCENTS[accent][scheme];
    return { gradient: [gradientStart, gradientEnd], solid: bubbleOut, textScale };
  }, [accent, scheme, textScale]);
}

export const MESSAGE_TEXT = { fontSize: 16, lineHeight: 21 };

type TextSize = typeof MESSAGE_TEXT;

const scaled = new Map<number, TextSize>();

/** Comes after the usual style of message texts. The same object for the same scale, or rows would be drawn again. */
export function scaledText(scale: number): TextSize | null {
  if (scale === 1) return null;
  const known = scaled.get(scale);
  if (known) return known;
  const size = {
    fontSize: Math.round(MESSAGE_TEXT.fontSize * scale),
    lineHeight: Math.round(MESSAGE_TEXT.lineHeight * scale),
  };
  scaled.set(scale, size);
  return size;
}
