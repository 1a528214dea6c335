import { useLayoutEffect } from "react";
import { type NativeSyntheticEvent, TextInput } from "react-native";
import type { WritingFieldProps, WritingKey } from "./contracts";

const KEYS = new Set<string>(["Enter", "Escape", "Tab", "ArrowUp", "ArrowDown"] satisfies WritingKey[]);

/** As tall as its text, and ready for the keyboard of a computer. */
export function WritingField({ onKey, ...input }: WritingFieldProps) {
  const { ref, value } = input;

  useLayoutEffect(() => {
    const field = ref.current;
    if (!(field instanceof HTMLTextAreaElement) || document.activeElement !== field) return;
    // Browsers begin before the text that a field opens with: a draft would go on there.
    field.setSelectionRange(field.value.length, field.value.length);
  }, [ref]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: its height follows its text
  useLayoutEffect(() => {
    const field = ref.current;
    if (!(field instanceof HTMLTextAreaElement)) return;
    if (CSS.supports("field-sizing", "content")) {
      field.style.setProperty("field-sizing", "content");
      return;
    }
    field.style.height = "auto";
    field.style.height = `${field.scrollHeight}px`;
  }, [ref, value]);

  const takeKey = (event: NativeSyntheticEvent<unknown>) => {
    const pressed = event.nativeEvent as KeyboardEvent;
    const { key, shiftKey, ctrlKey, altKey, metaKey } = pressed;
    // A key that ends the choice of a Chinese or Japanese word does nothing else. Safari tells by its number alone.
    const isComposing = pressed.isComposing || pressed.keyCode === 229;
    if (isComposing || shiftKey || ctrlKey || altKey || metaKey || !KEYS.has(key)) return;
    // The keyboard on a touch screen has no other key for a new line.
    if (key === "Enter" && isTouchScreen()) return;
    // Held a moment too long, it would go on with what the first press has brought about.
    const isHeld = pressed.repeat && (key === "Enter" || key === "Escape");
    if (isHeld || onKey(key as WritingKey)) event.preventDefault();
  };
  return <TextInput multiline rows={1} autoFocus={!isTouchScreen()} {...input} onKeyPress={takeKey} />;
}

/** There a focused field covers half of the page with a keyboard. */
function isTouchScreen() {
  return matchMedia("(pointer: coarse)").matches;
}
