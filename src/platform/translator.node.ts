import type { Translator } from "./contracts";

/** Tests hand in their own. */
export const findTranslator = (): Translator | null => null;
