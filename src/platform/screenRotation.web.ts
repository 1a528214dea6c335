/** Windows have whatever shape they are given. */
export const screenRotation = { standUpright() {}, free() {} };
