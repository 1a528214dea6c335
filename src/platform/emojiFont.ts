/** Only named where a text would otherwise take emoji from a font that draws them without colour. */
export const emojiFont: string | undefined = undefined;
