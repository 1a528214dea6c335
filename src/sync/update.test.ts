import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { gunzipSync } from "node:zlib";
import { sql } from "drizzle-orm";
import { afterEach, beforeEach, expect, onTestFinished, test } from "vitest";
import { Store } from "../../service/store";
import { fromB64 } from "../crypto/primitives";
import { sessionFrom } from "../crypto/session";
import { openDatabase } from "../db/openDatabase";
import { planExpenses } from "../db/schema/places";
import type { AuthResponse } from "../model/account";
import { Phone } from "./testing/worlds/Phone";
import { SeededRandom } from "./testing/worlds/SeededRandom";
import { seenOn } from "./testing/worlds/seen";
import { simulate } from "./testing/worlds/simulated/simulate";

/** The databases of Ana's phone and of her service. */
const LEFT_BY_1_7_0 = "src/sync/testing/version-1.7.0";
const SCHEMA = "SELECT name, sql FROM sqlite_schema ORDER BY name";

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "update-"));
});
afterEach(() => rmSync(folder, { recursive: true }));

test("after an update everything is there, what waited goes out, and what was written meanwhile can be read", async () => {
  for (const name of ["phone.db", "service.db"]) {
    writeFileSync(join(folder, name), gunzipSync(readFileSync(`${LEFT_BY_1_7_0}/${name}.gz`)));
  }
  const { db, close } = openDatabase(join(folder, "phone.db"));
  expect(db.all(sql.raw(SCHEMA))).toEqual(openDatabase(":memory:").db.all(sql.raw(SCHEMA)));
  // On a phone, these lie in its own store.
  const { value } = db.get<{ value: string }>(sql`SELECT value FROM kv WHERE key = 'session'`);
  const { userId, deviceId, token, ...secrets } = JSON.parse(value);
  close();

  const { giveTimeBack, ...setting } = simulate(2, new SeededRandom(2), folder);
  onTestFinished(giveTimeBack);
  const { store } = setting.host;
  expect(store.all(SCHEMA)).toEqual(new Store(null).all(SCHEMA));

  const signIn = { user: { id: userId }, deviceId, token } as AuthResponse;
  const ana = new Phone("ana", signIn, join(folder, "phone.db"), setting);
  const [identity, device, entropy] = [secrets.identity, secrets.device, secrets.entropy].map(fromB64);
  ana.session = sessionFrom(userId, deviceId, identity, device, entropy);
  ana.start(() => {});
  await setting.clock.advance(60_000);

  const chat = store.first<{ id: string }>("select id from conversations where kind = 'group'")!.id;
  expect(seenOn(ana, chat).map(({ text }) => text)).toEqual([
    ...["I have the tickets", "Ana, where are you?"],
    ...["Me too", "I am, from Friday on", "Who is coming to Lisbon?"],
  ]);
  expect(store.all("select 1 from messages where sender_id = ?", userId)).toHaveLength(2);
  expect(ana.app!.db.select().from(planExpenses).all()).toMatchObject([{ title: "Rooms" }]);
  ana.app!.end();
});

test("a service leaves the data of a newer version alone", () => {
  const store = new Store(folder);
  store.run("pragma user_version = 1000");
  store.close();
  expect(() => new Store(folder)).toThrow(/from a newer version/);
});
