import { eq, lt } from "drizzle-orm";
import { getConversation } from "../../../db/conversationQueries";
import { conversations, messages } from "../../../db/schema/chats";
import { outbox, pendingUploads } from "../../../db/schema/queues";
import { missedHistory } from "../../lost/missedHistory";
import { NEVER_RETRY_AT } from "../../outgoing/uploads";
import type { App } from "./App";
import { LONGEST_STALL_MS } from "./Fate";
import type { Phone } from "./Phone";
import type { Setting } from "./Setting";
import { viewFor, wasSealedWithout } from "./seen";
import type { World } from "./World";

const STEP_MS = 5000;
const PATIENCE_MS = 40 * 60_000;
/** A phone that was put away has ten seconds to send what was just written. */
const GOODBYE_MS = 11_000;
/** A key that never came is asked for again at the first connection after ten minutes. */
const CONNECTED_MS = 11 * 60_000;

/** Ends the bad days and waits until everything has come to rest. Answers what never did. */
export async function comeToRest(world: World): Promise<string[]> {
  await world.endBadDays();
  let unrest: string[] = [];
  for (let waited = STEP_MS; waited < PATIENCE_MS; waited += STEP_MS) {
    await world.setting.clock.advance(STEP_MS);
    if (waited % CONNECTED_MS === 0) for (const { app } of world.phones) app?.line.cut(0);
    unrest = world.phones.flatMap((phone) => unrestOf(world, phone).map((what) => `${phone.name}: ${what}`));
    if (unrest.length === 0) break;
  }
  // What others have read can still be held up: no phone knows that it misses that.
  await world.setting.clock.advance(LONGEST_STALL_MS);
  return unrest;
}

/** Everybody writes a last line and puts the phone away at once. Answers what stayed behind. */
export async function sayGoodbye(world: World): Promise<string[]> {
  const { people, phones, setting } = world;
  await setting.clock.advance(LONGEST_STALL_MS); // what a bad day holds up is still under way
  const lines = phones.flatMap((phone) => people.writeLast(phone) ?? []);
  world.leave(GOODBYE_MS);
  await setting.clock.advance(GOODBYE_MS - 1);
  return [
    ...lines.filter((id) => !isKnown(world, id)).map((id) => `${id} was written last and never left`),
    ...phones.filter(({ app }) => app!.line.sockets.size > 0).map(({ name }) => `${name} never hung up`),
  ];
}

/** As when people scroll up in every chat until nothing more comes. */
export async function pageInHistory(world: World): Promise<string[]> {
  for (const phone of world.phones) {
    for (const chat of world.chatsOf(phone)) {
      // A page that got lost is asked for again.
      const nextPage = () => phone.app!.engine.loadOlderHistory(chat).catch(() => true);
      while (await outcomeOf(nextPage(), world.setting.clock));
    }
  }
  return [];
}

export async function outcomeOf<Result>(work: Promise<Result>, clock: Setting["clock"]): Promise<Result> {
  let isDone = false;
  const done = () => {
    isDone = true;
  };
  work.then(done, done);
  while (!isDone) await clock.advance(100);
  return work;
}

function unrestOf(world: World, phone: Phone): string[] {
  if (!phone.app) return ["the app doesn't run"];
  const { db, engine, line } = phone.app;
  const unrest: string[] = [];
  if (engine.state !== "synced") unrest.push(`the engine is ${engine.state}`);
  if (line.sockets.size === 0) unrest.push("the connection is dead"); // which may not show yet
  unrest.push(...tryAgain(world, phone.app).map((id) => `${id} had failed and goes again`));
  for (const { op, payload, lastError } of db.select().from(outbox).all()) {
    unrest.push(`${op} waits after "${lastError}": ${JSON.stringify(payload)}`);
  }
  const isOnItsWay = lt(pendingUploads.nextAttemptAt, NEVER_RETRY_AT);
  for (const { messageId, lastError } of db.select().from(pendingUploads).where(isOnItsWay).all()) {
    unrest.push(`an upload of ${messageId} waits after "${lastError}"`);
  }
  for (const { id, cursorSeq } of db.select().from(conversations).all()) {
    const { lastSeq } = viewFor(world, phone.userId, id);
    if (cursorSeq !== lastSeq) unrest.push(`${id} stands at ${cursorSeq} of ${lastSeq}`);
  }
  for (const { conversationId } of missedHistory(db)) unrest.push(`${conversationId} has a hole`);
  for (const { id, conversationId } of db
    .select()
    .from(messages)
    .where(eq(messages.undecryptable, true))
    .all()) {
    // Who left before asking again for keys that the service lost gets none.
    const isLeft = world.restores > 0 && getConversation(db, conversationId)?.left;
    const isForOthers = isLeft || wasSealedWithout(world, phone.userId, conversationId, id);
    if (isKnown(world, id) && !isForOthers) unrest.push(`${id} can't be read`);
  }
  return unrest;
}

/** Once each: what is refused now, with good reason, stays so. */
function tryAgain({ people }: World, { db, engine }: App): string[] {
  const failed = db.select({ id: messages.id }).from(messages).where(eq(messages.status, "failed")).all();
  const ids = failed.map(({ id }) => id).filter((id) => !people.triedAgain.has(id));
  for (const id of ids) {
    people.triedAgain.add(id);
    people.takeRefusal(id);
    engine.retryMessage(id);
  }
  return ids;
}

function isKnown({ setting }: World, messageId: string): boolean {
  return setting.host.store.first("select 1 from messages where id = ?", messageId) !== undefined;
}
