import { inspect } from "node:util";
import { afterAll, expect, test, vi } from "vitest";
import { attachmentsOf } from "../db/contentMedia";
import { messages } from "../db/schema/chats";
import { senderKeys } from "../db/schema/encryption";
import { buildReport, errorParts } from "../foundation/crashLog";
import { isJsonObject } from "../model/json";
import { WorldRunner } from "../sync/testing/worlds/WorldRunner";
import { fromB64 } from "./primitives";
import { DeceivedLife } from "./testing/DeceivedLife";
import { FILE_TEXT, SealedLife } from "./testing/SealedLife";
import { Secrets } from "./testing/Secrets";

const MINUTE_MS = 60_000;
const LIVES = 20;
/** Add one that failed, to see it again. They rise, and above the others: within one process, ids rise with time. */
const DECEIVED_SEEDS = [101, 102, 103, 104, 105, 106, 107, 108];
const FRESH_SEEDS = 8;

const runner = new WorldRunner();
afterAll(() => runner.close());

async function live(seed: number, log?: (text: string, detail?: unknown) => void) {
  const life = new SealedLife(seed, runner.folder, log);
  try {
    await life.live();
    return life;
  } catch (error) {
    console.log([`Seed ${seed}`, ...life.world.story].join("\n"));
    await life.end();
    throw error;
  }
}

test("everybody reads what is meant for them and nothing else", { timeout: 5 * MINUTE_MS }, async () => {
  for (let seed = 1; seed <= LIVES; seed++) await (await live(seed)).end();
});

test("no secret reaches a log, a crash report or the service", { timeout: MINUTE_MS }, async () => {
  const written: string[] = [];
  const log = (text: string, detail?: unknown) => {
    written.push(text, inspect(detail, { depth: 20, maxArrayLength: null, maxStringLength: null }));
    for (const failure of failuresIn(detail)) written.push(JSON.stringify(reportOf(failure)));
  };
  for (const method of ["log", "info", "warn", "error"] as const) {
    vi.spyOn(console, method).mockImplementation((text, detail) => log(String(text), detail));
  }

  const life = await live(LIVES + 1, log);
  await life.deliverChanged();
  const secrets = secretsOf(life);
  log("uncaught", failingWrite(life));
  const everything = () => [...written, ...dataOf(life)].join("\n");
  expect(written.length).toBeGreaterThan(100);
  expect(secrets.foundIn(everything())).toEqual([]);

  // The same search finds what was put there on purpose.
  const [{ session, token }] = life.world.phones;
  log("planted", { token, key: session!.recoveryKey });
  log("planted", new Error(`Could not open ${life.phrase}`));
  const [name] = life.work.said.values();
  life.world.ask("POST /conversations", { name, memberIds: [] }, token);
  expect(secrets.foundIn(everything()).sort()).toEqual(["phrase", "recovery key", "text", "token"]);
  await life.end();
});

test("a lying service reads nothing, and puts words into nobody's mouth", {
  timeout: 10 * MINUTE_MS,
}, async () => {
  // New lives may find what nobody has just broken, which must not hold up a landing.
  const first = process.env.CI ? 1000 : 1000 + Math.floor(Math.random() * 1_000_000);
  const fresh = Array.from({ length: FRESH_SEEDS }, (_, count) => first + count);
  for (const seed of [...DECEIVED_SEEDS, ...fresh]) {
    const life = new DeceivedLife(seed, runner.folder);
    const faults = await life.live().catch((error: Error) => [error.stack]);
    await life.end();
    expect(faults, [`Seed ${seed}`, ...life.world.story].join("\n")).toEqual([]);
  }
});

/** What a full disk would do, say, while a message is stored. */
function failingWrite({ world, family }: SealedLife): unknown {
  const { app } = world.phones[0];
  const [text] = family.said.values();
  app!.dieAfter(1);
  try {
    app!.engine.sendMessage({ conversationId: family.id, kind: "text", content: { type: "text", text } });
  } catch (error) {
    return error;
  }
  throw new Error("It was stored");
}

function failuresIn(detail: unknown): unknown[] {
  if (detail instanceof Error) return [detail, ...failuresIn(detail.cause)];
  return isJsonObject(detail) ? Object.values(detail).flatMap(failuresIn) : [];
}

function reportOf(failure: unknown) {
  const context = { appVersion: "1.7.0", os: "test", model: null, screen: null, at: new Date() };
  return buildReport("js", errorParts(failure), false, context);
}

function secretsOf({ world, phrase, family, work }: SealedLife): Secrets {
  const secrets = new Secrets();
  secrets.addText("phrase", phrase);
  secrets.addText("file", FILE_TEXT);
  for (const text of [...family.said.values(), ...work.said.values()]) secrets.addText("text", text);
  for (const { session, token, app } of world.phones) {
    secrets.addText("token", token);
    const { identity, device, entropy, recoveryKey } = session!;
    secrets.addKey("identity key", identity.secretKey);
    secrets.addKey("device key", device.secretKey);
    secrets.addKey("entropy", entropy);
    secrets.addKey("recovery key", recoveryKey);
    for (const key of app?.db.select().from(senderKeys).all() ?? []) {
      for (const text of [key.baseChainKey, key.nextChainKey, key.signingSecret]) {
        if (text) secrets.addKey("sender key", fromB64(text));
      }
    }
    for (const { content } of app?.db.select().from(messages).all() ?? []) {
      for (const { key } of attachmentsOf(content)) if (key) secrets.addKey("file key", fromB64(key));
    }
  }
  return secrets;
}

/** All tables of the service, and the files that were uploaded. */
function dataOf({ world }: SealedLife): string[] {
  const { store, controls } = world.setting.host;
  const tables = store.tables().map((table) => JSON.stringify(controls.state({ table })));
  const files = store.all<{ id: string; size: number }>("select id, view ->> '$.size' as size from blobs");
  return [
    ...tables,
    ...files.map(({ id, size }) => Buffer.from(store.files.read(id, 0, size)).toString("latin1")),
  ];
}
