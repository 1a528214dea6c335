import { setTimeout } from "node:timers/promises";
import { isDeepStrictEqual } from "node:util";
import { expect } from "vitest";

const PAUSE_MS = 300;

/** What is read twice in a row, with time in between for things to move. */
export async function atRest<Value>(read: () => Promise<Value>): Promise<Value> {
  let value = await read();
  const isAtRest = async () => {
    const before = value;
    await setTimeout(PAUSE_MS);
    value = await read();
    return isDeepStrictEqual(value, before);
  };
  await expect.poll(isAtRest).toBe(true);
  return value;
}
