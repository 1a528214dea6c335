import type { Translator } from "./contracts";

/** Nothing in a browser does it without sending the text away. */
export const findTranslator = (): Translator | null => null;
