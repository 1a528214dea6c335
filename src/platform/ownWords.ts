/** The texts speak of a phone, which this is. */
export const inOwnWords = (text: string) => text;
