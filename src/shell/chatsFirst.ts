/** Half of the app's code works for the account. A phone has all of it at hand, so its chats wait for the engine. */
export function openChatsFirst(): Promise<void> | null {
  return null;
}

export function noteChatsDrawn() {}

export function useEarlyTaps(_isStarting: boolean) {}
