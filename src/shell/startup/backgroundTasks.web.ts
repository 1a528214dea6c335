export function defineBackgroundTasks() {}
