/** Turns an English text with "{name}" placeholders into the text to show. */
export type Translate = (text: string, values?: Record<string, string | number>) => string;

/** Fills the placeholders and translates nothing. */
export const inEnglish: Translate = (text, values) => {
  if (!values) return text;
  return text.replace(/\{(\w+)\}/g, (placeholder, name: string) =>
    Object.hasOwn(values, name) ? String(values[name]) : placeholder,
  );
};
