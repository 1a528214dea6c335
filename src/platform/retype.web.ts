import type { Retype } from "./contracts";

export const retype: Retype = (field, text) => {
  if (!(field instanceof HTMLTextAreaElement) || document.activeElement !== field) return;
  const { value } = field;
  if (value === text) return;
  const shorter = Math.min(value.length, text.length);
  let start = 0;
  while (start < shorter && value[start] === text[start]) start++;
  // From the beginning of the word: a phone's keyboard may not be done with it, and would write the next one over it.
  while (start > 0 && value[start - 1].trim()) start--;
  let same = 0;
  while (same < shorter - start && value.at(-1 - same) === text.at(-1 - same)) same++;
  // No more than that: undone, it is what the person sees selected.
  field.setSelectionRange(start, value.length - same);
  document.execCommand("insertText", false, text.slice(start, text.length - same));
};
