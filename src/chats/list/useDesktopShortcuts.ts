/** Phones have no keyboard to speak of. */
export function useDesktopShortcuts(_chatIds: string[] | null) {}
