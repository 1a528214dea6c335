/**
 * On platforms where a process of its own shows the notifications, received keys are copied to where it can read
 * them. Android has no such process, so nothing is ever copied.
 */
export function mirrorKeysForExtension() {}

export function forgetKeysForExtension() {}

export function shareLanguageWithExtension(_language: string) {}
