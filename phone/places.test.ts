import { afterAll, beforeAll, expect, test } from "vitest";
import type { Person } from "./testing/Person";
import { startPhones } from "./testing/startPhones";

let phones: Awaited<ReturnType<typeof startPhones>>;
let ana: Person;
let ben: Person;

beforeAll(async () => {
  phones = await startPhones();
  [ana, ben] = await phones.newcomers("Ana", "Ben");
});
afterAll(() => phones.close());

test("a friend sees somebody walk whose app is closed", async () => {
  await ana.press("New chat");
  await ana.press(/^Ben /);
  await ana.press("Chat map");
  await ana.press("Share for 1 hour");
  await ana.answer("the location", true);
  await ana.press("Continue");
  await ana.answer("the location all the time", true);
  await ana.see("Sharing your live location");

  await ben.press(/^Ana /);
  await ben.press("Ana is sharing live. Open the map");
  await ben.see("just now"); // under her face

  const state = (table: string) => phones.controls!.state({ table });
  const walk = async (latitude: number) => {
    const before = state("live_shares");
    ana.phone.walkTo(latitude);
    await expect.poll(() => state("live_shares")).not.toEqual(before);
  };
  ana.phone.swipeAway();
  await walk(52.53);
  ana.phone.kill();
  await walk(52.54);
  expect(state("positions")).toEqual([]);
});
