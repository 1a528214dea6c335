/*
 * Checks how the list of accounts is read at a start, changed and kept in its file. The module
 * reads that file once, while it is imported, so each simulated start resets the modules, writes
 * the file if one is given, and only then imports the module.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";

/** As the app finds things at its next start. */
async function restart(stored?: string) {
  vi.resetModules();
  const { documents } = await import("../platform/files");
  if (stored !== undefined) documents.write("accounts.json", stored);
  return { documents, ...(await import("./accountSlots")) };
}

const MAIN_ONLY = { active: "main", slots: ["main"] };

// Text that does not parse and a bare null both end in the catch of readSlots. In the last case
// "Ab" and "../x" fail the slot pattern, the second "ab" is dropped as a duplicate, and "main" is
// put in front.
test.each([
  ["no list", "{}", MAIN_ONLY],
  ["a torn file", '{"active":"ab12","slots":["main","ab', MAIN_ONLY],
  ["no record", "null", MAIN_ONLY],
  [
    "an unknown active slot",
    '{"active":"cd","slots":["main","ab"]}',
    { active: "main", slots: ["main", "ab"] },
  ],
  [
    "no main slot",
    '{"active":"ab","slots":["ab","Ab","ab","../x"]}',
    { active: "ab", slots: ["main", "ab"] },
  ],
])("reads %s", async (_name, stored, { active, slots }) => {
  const { activeSlot, allSlots } = await restart(stored);
  expect([activeSlot(), allSlots()]).toEqual([active, slots]);
});

describe("accounts side by side", () => {
  beforeEach(() => restart(JSON.stringify(MAIN_ONLY)));

  test("outlive a restart, with keys and files of their own", async () => {
    const before = await restart();
    const slot = before.newSlot();
    // A new slot is only listed; it becomes active through setActiveSlot.
    expect(before.activeSlot()).toBe("main");
    expect([before.slotKey("token"), before.slotSuffix()]).toEqual(["brevanost.token", ""]);
    before.setActiveSlot(slot);

    // Each restart of a test has a folder of its own.
    const after = await restart(before.documents.read("accounts.json") ?? "");
    expect(after.activeSlot()).toBe(slot);
    expect([after.slotKey("token"), after.slotSuffix()]).toEqual([`brevanost.${slot}.token`, `-${slot}`]);
    // Dropping the main slot does nothing. Dropping the active one makes main active again.
    after.dropSlot("main");
    after.dropSlot(slot);
    expect([after.activeSlot(), after.allSlots()]).toEqual(["main", ["main"]]);
  });

  test("end at three, and change nothing that cannot be kept", async () => {
    const { newSlot, setActiveSlot, allSlots, documents } = await restart();
    const failing = vi.spyOn(documents, "write").mockImplementation(() => {
      throw new Error("Disk full");
    });
    expect(newSlot).toThrow("Accounts cannot be kept on this device");
    // The write comes before the change in memory, so a failed write leaves the list as it was.
    expect(allSlots()).toEqual(["main"]);
    failing.mockRestore();

    // With the main slot these two make three, which is MAX_ACCOUNTS.
    newSlot();
    newSlot();
    expect(newSlot).toThrow("No room for another account");
    expect(() => setActiveSlot("unknown")).toThrow("No such account on this phone");
  });
});
