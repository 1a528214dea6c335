import { useMemo } from "react";
import type { Color, Theme } from "../ui/colors";
import { bubbleInk, useTheme } from "../ui/theme";
import { type BubbleStyle, useBubbleStyle } from "./bubbleStyle";

/** The colours of one bubble and of everything inside it. */
export interface BubbleLook {
  fill: Color;
  /** Over the fill. */
  gradient: readonly [Color, Color] | null;
  text: Color;
  /** Time, marks and other lesser things. */
  meta: Color;
  link: Color;
  readTick: Color;
  quoteBar: Color;
  quoteBackground: Color;
  ownMention: Color;
  /** Cards and code inside the bubble. */
  card: Color;
}

export function useBubbleLook(isMine: boolean): BubbleLook {
  const theme = useTheme();
  const style = useBubbleStyle();
  return useMemo(() => (isMine ? ownLook(theme, style) : otherLook(theme)), [isMine, theme, style]);
}

function ownLook(theme: Theme, style: BubbleStyle): BubbleLook {
  const gradient = style.gradient ?? ([theme.gradientStart, theme.gradientEnd] as const);
  const ink = bubbleInk(gradient[1]);
  return {
    fill: style.solid ?? theme.bubbleOut,
    gradient,
    text: ink.text,
    meta: ink.meta,
    link: ink.text,
    readTick: ink.tick ?? theme.readTick,
    quoteBar: "rgba(255,255,255,0.85)",
    quoteBackground: "rgba(255,255,255,0.16)",
    ownMention: "rgba(255,255,255,0.22)",
    card: "rgba(255,255,255,0.16)",
  };
}

function otherLook(theme: Theme): BubbleLook {
  return {
    fill: theme.bubbleIn,
    gradient: null,
    text: theme.bubbleInText,
    // The third shade of text is too faint on a dark bubble.
    meta: theme.textSecondary,
    link: theme.accent,
    readTick: theme.accent,
    quoteBar: theme.accent,
    quoteBackground: theme.accentSoft,
    ownMention: theme.accentSoft,
    card: theme.accentSoft,
  };
}
