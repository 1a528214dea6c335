/**
 * Does nothing on the web, yet gives callers a function to call.
 */
export function defineBackgroundTasks() {}
