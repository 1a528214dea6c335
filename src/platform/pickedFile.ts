/** A picker's file lies in the app's own folders already. */
export function adopt(_picked: { uri: string; file?: File }) {}
