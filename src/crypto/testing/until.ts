import { conversations } from "../../db/schema/chats";
import type { World } from "../../sync/testing/worlds/World";

const STEP_MS = 5000;
/** A key that never came is asked for again at the first connection after ten minutes, and then after an hour. */
const CONNECTED_MS = 11 * 60_000;
const PATIENCE_MS = 7 * CONNECTED_MS;

/** Lets time pass, with people who scroll up in all of their chats. Answers whether it came to that. */
export async function until({ phones, setting }: World, isReached: () => boolean): Promise<boolean> {
  for (let waited = 0; waited < PATIENCE_MS && !isReached(); waited += STEP_MS) {
    if (waited % CONNECTED_MS === CONNECTED_MS - STEP_MS) for (const { app } of phones) app?.line.cut(0);
    await setting.clock.advance(STEP_MS);
    for (const { app } of phones) {
      const chats = app?.db.select({ id: conversations.id }).from(conversations).all() ?? [];
      for (const { id } of chats) app?.engine.loadOlderHistory(id).catch(() => {});
    }
  }
  return isReached();
}
