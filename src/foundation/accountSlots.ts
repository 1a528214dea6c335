import { uuidv7 } from "../model/ids";
import { documents } from "../platform/files";
import { msg } from "./i18n";

/** The first account of a phone. Its keys and files carry no slot name. */
export const MAIN_SLOT = "main";
export const MAX_ACCOUNTS = 3;

interface Slots {
  active: string;
  slots: string[];
}

const FILE = "accounts.json";
const SLOT_ID = /^[a-z0-9]{1,16}$/;

let state = readSlots();

/** The account whose database and folders this process works with, also when another one was made active since. */
export const RUNNING_SLOT = state.active;

export function activeSlot(): string {
  return state.active;
}

export function allSlots(): string[] {
  return [...state.slots];
}

export function newSlot(): string {
  if (state.slots.length >= MAX_ACCOUNTS) throw new Error(msg("No room for another account"));
  const slot = uuidv7().replaceAll("-", "").slice(-10);
  save({ active: state.active, slots: [...state.slots, slot] });
  return slot;
}

/** Secure keys follow at once; the database and the folders stay with the old slot until the app restarts. */
export function setActiveSlot(slot: string) {
  if (!state.slots.includes(slot)) throw new Error(msg("No such account on this phone"));
  save({ active: slot, slots: state.slots });
}

export function dropSlot(slot: string) {
  if (slot === MAIN_SLOT || !state.slots.includes(slot)) return;
  save({
    active: state.active === slot ? MAIN_SLOT : state.active,
    slots: state.slots.filter((other) => other !== slot),
  });
}

/** The name under which an account's secret is stored. */
export function slotKey(name: string, slot = state.active): string {
  return slot === MAIN_SLOT ? `brevanost.${name}` : `brevanost.${slot}.${name}`;
}

/** Ends the names of an account's files and folders. */
export function slotSuffix(slot = state.active): string {
  return slot === MAIN_SLOT ? "" : `-${slot}`;
}

export function databaseName(slot = state.active): string {
  return `brevanost${slotSuffix(slot)}.db`;
}

/** The file first: memory never knows an account that the next start would not. */
function save(next: Slots) {
  try {
    documents.write(FILE, JSON.stringify(next));
  } catch (cause) {
    throw new Error(msg("Accounts cannot be kept on this device"), { cause });
  }
  state = next;
}

function readSlots(): Slots {
  try {
    const stored = JSON.parse(documents.read(FILE) ?? "{}");
    const listed = Array.isArray(stored.slots) ? stored.slots.filter(isSlotId) : [];
    const slots = [...new Set<string>(listed.includes(MAIN_SLOT) ? listed : [MAIN_SLOT, ...listed])];
    return { active: slots.includes(stored.active) ? stored.active : MAIN_SLOT, slots };
  } catch {
    return { active: MAIN_SLOT, slots: [MAIN_SLOT] };
  }
}

function isSlotId(value: unknown): value is string {
  return typeof value === "string" && SLOT_ID.test(value);
}
