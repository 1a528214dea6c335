import type { AppDatabase } from "../db/handle";
import { ApiError, apiFetch } from "../foundation/api";
import { ViewOnceOpensResponse } from "../model/media";
import { markReported, storeOpens, unreportedOpens } from "./viewOnceOpens";

let running: Promise<void> | null = null;
let isWantedAgain = false;

/** Tells the service what was opened here. What can't be told now waits for the next call. */
export function reportViewOnceOpens(db: AppDatabase, meId: string): Promise<void> {
  isWantedAgain = true;
  running ??= report(db, meId).finally(() => {
    running = null;
  });
  return running;
}

async function report(db: AppDatabase, meId: string) {
  while (isWantedAgain) {
    isWantedAgain = false;
    for (const { conversationId, messageId } of unreportedOpens(db, meId)) {
      try {
        await apiFetch(openedPath(conversationId, messageId), { method: "POST" });
      } catch (error) {
        if (!isRefused(error)) return;
      }
      markReported(db, messageId, meId);
    }
  }
}

/** Who opened my message, as the service has it. */
export async function refreshOpens(db: AppDatabase, conversationId: string, messageId: string) {
  const { opens } = ViewOnceOpensResponse.parse(await apiFetch(openedPath(conversationId, messageId)));
  storeOpens(
    db,
    messageId,
    opens.map(({ userId, openedAt }) => ({ userId, openedAt: Date.parse(openedAt) || Date.now() })),
  );
}

function openedPath(conversationId: string, messageId: string) {
  return `/conversations/${conversationId}/messages/${messageId}/opened`;
}

/** For good: the same request would be refused again. */
function isRefused(error: unknown) {
  return (
    error instanceof ApiError &&
    error.status >= 400 &&
    error.status < 500 &&
    ![408, 429].includes(error.status)
  );
}
