/** Phones would need a module of their own for it, so that it comes from the earpiece. */
export const ringback = { start() {}, stop() {} };
