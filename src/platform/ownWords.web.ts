/** The texts speak of a phone, and this may be a computer. */
export const inOwnWords = (text: string) =>
  text.replace(/\b(this) phone\b/gi, "$1 device").replace(/\b(este) teléfono\b/gi, "$1 dispositivo");
