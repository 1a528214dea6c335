/**
 * Behind a text's own font. The plain fonts of some systems have faces too, in outlines that dark pages swallow.
 * By the names that systems give them: a font face made of local files can stop a page for half a minute.
 */
export const emojiFont: string | undefined = '"Apple Color Emoji", "Segoe UI Emoji", "Noto Color Emoji"';
