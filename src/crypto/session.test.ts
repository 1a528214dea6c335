import { expect, test } from "vitest";
import { KEYS, secureStorage } from "../foundation/secureStorage";
import { randomBytes } from "./primitives";
import { clearSession, e2eeSession, readStored, saveSession, sessionFrom, setSession } from "./session";

test("a session comes back after a restart, for its user only, and is gone once cleared", async () => {
  const session = sessionFrom("ana", "phone", randomBytes(32), randomBytes(32), randomBytes(16));
  await saveSession(session);
  expect(e2eeSession()).toBe(session);

  setSession(null);
  expect(await readStored("ana")).toEqual(session);
  expect(await readStored("ben")).toBeNull();
  expect(e2eeSession()).toBeNull();

  const stored = JSON.parse((await secureStorage.get(KEYS.e2ee))!);
  for (const damaged of [
    { ...stored, v: 2 },
    { ...stored, identity: "é" },
    { ...stored, device: "AAAA" },
    5,
  ]) {
    await secureStorage.set(KEYS.e2ee, JSON.stringify(damaged));
    expect(await readStored("ana")).toBeNull();
  }

  await saveSession(session);
  await clearSession();
  expect(e2eeSession()).toBeNull();
  expect(await readStored("ana")).toBeNull();
});
