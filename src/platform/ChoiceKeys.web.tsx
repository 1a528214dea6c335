import { type ComponentRef, useEffect, useRef } from "react";
import { View, type ViewProps } from "react-native";

/**
 * Around choices in a row. The Tab key stops there once, at the one that `choiceFocus` names, and the arrow keys go
 * from choice to choice: a strip of a hundred days would otherwise be a hundred stops.
 */
export function ChoiceKeys(view: ViewProps) {
  const ref = useRef<ComponentRef<typeof View>>(null);
  useEffect(() => (ref.current instanceof HTMLElement ? moveByKeys(ref.current) : undefined), []);
  return <View {...view} ref={ref} />;
}

export function choiceFocus(isStop: boolean) {
  return { tabIndex: isStop ? 0 : -1 } as const;
}

function moveByKeys(strip: HTMLElement) {
  const onKey = (event: KeyboardEvent) => {
    if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return;
    const step = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }[event.key];
    const choices = [...strip.querySelectorAll<HTMLElement>('[role="button"]')];
    const place = choices.indexOf(event.target as HTMLElement);
    if (!step || place < 0) return;
    event.preventDefault();
    choices.sort((a, b) => a.getBoundingClientRect().left - b.getBoundingClientRect().left);
    choices[choices.indexOf(event.target as HTMLElement) + step]?.focus();
  };
  strip.addEventListener("keydown", onKey);
  return () => strip.removeEventListener("keydown", onKey);
}
