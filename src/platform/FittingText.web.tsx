import { type ComponentRef, useLayoutEffect, useRef } from "react";
import { StyleSheet, Text } from "react-native";
import type { FittingTextProps } from "./contracts";

/** Of places on the page. */
const ROUNDING = 0.01;

/** Browsers have no `adjustsFontSizeToFit`. */
export function FittingText({ minimumFontScale = 0, ...text }: FittingTextProps) {
  const ref = useRef<ComponentRef<typeof Text>>(null);
  const { fontSize = 14 } = StyleSheet.flatten(text.style) ?? {};

  // After each drawing, since the text or its place may have changed; and when the window does.
  useLayoutEffect(() => {
    const line = ref.current as unknown as HTMLElement;
    line.dataset.fits = "true"; // for the tour, which enlarges all other texts
    const fit = () => {
      line.style.fontSize = `${fontSize}px`;
      const { clientWidth, scrollWidth } = line;
      // Browsers round both, and a line that is half a point too long is cut.
      const isCut = widthOfText(line) > line.getBoundingClientRect().width + ROUNDING;
      if (scrollWidth <= clientWidth && !isCut) return;
      const scale = Math.max((clientWidth - 1) / scrollWidth, minimumFontScale);
      line.style.fontSize = `${fontSize * scale}px`;
    };
    const resizing = new ResizeObserver(fit);
    resizing.observe(line.parentElement!);
    return () => resizing.disconnect();
  });

  return <Text ref={ref} numberOfLines={1} {...text} />;
}

function widthOfText(line: HTMLElement): number {
  const text = document.createRange();
  text.selectNodeContents(line);
  return text.getBoundingClientRect().width;
}
