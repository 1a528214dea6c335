/** Phones keep the place by themselves. */
export function useFocusReturn(_isShown: boolean) {}
