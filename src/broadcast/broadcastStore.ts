import { create } from "zustand";
import type { AppDatabase } from "../db/handle";
import { note, noted } from "../db/notes";
import { uuidv7 } from "../model/ids";
import { isJsonObject } from "../model/json";
import { useDraftStore } from "../sync/drafts";
import { stillInChats } from "./stillInChats";

/** People who get the same news, each in their own chat. The service knows nothing of such lists. */
export interface BroadcastList {
  id: string;
  name: string;
  userIds: string[];
  createdAt: number;
}

export interface BroadcastSent {
  id: string;
  listId: string;
  /** What was written, or a line about what was forwarded. */
  preview: string;
  at: number;
  /** How many chats it went to. */
  chats: number;
  /** What it became in them; absent in entries from before these were noted. */
  messageIds?: string[];
}

interface Stored {
  /** The oldest first. */
  lists: BroadcastList[];
  /** To all lists, the newest first. */
  sent: BroadcastSent[];
}

interface BroadcastStore extends Stored {
  /** Changes the list with that id, or makes one. Answers its id. */
  save(list: { id?: string; name: string; userIds: readonly string[] }): string;
  remove(listId: string): void;
  record(sent: Omit<BroadcastSent, "id">): void;
  /** From here on every change is stored. */
  hydrate(db: AppDatabase): void;
  /** At sign-out. */
  reset(): void;
}

export const MAX_BROADCAST_PEOPLE = 256;
const MAX_SENT = 300;
const KEY = "broadcasts";
const NOTHING: Stored = { lists: [], sent: [] };

let attached: AppDatabase | null = null;

export const useBroadcastStore = create<BroadcastStore>()((set, get) => ({
  ...NOTHING,
  save({ id = uuidv7(), name, userIds: given }) {
    const { lists } = get();
    const userIds = [...new Set(given)].slice(0, MAX_BROADCAST_PEOPLE);
    const known = lists.find((list) => list.id === id);
    const saved = { id, name, userIds, createdAt: known?.createdAt ?? Date.now() };
    set({ lists: known ? lists.map((list) => (list === known ? saved : list)) : [...lists, saved] });
    write(get());
    return id;
  },
  remove(listId) {
    set(({ lists, sent }) => ({
      lists: lists.filter(({ id }) => id !== listId),
      sent: sent.filter((entry) => entry.listId !== listId),
    }));
    useDraftStore.getState().clear(listId);
    write(get());
  },
  record(entry) {
    set(({ sent }) => ({ sent: [{ id: uuidv7(), ...entry }, ...sent].slice(0, MAX_SENT) }));
    write(get());
  },
  hydrate(db) {
    attached = db;
    const { lists, sent } = load(db);
    const kept = stillInChats(db, sent);
    set({ lists, sent: kept });
    if (kept.length < sent.length) write(get());
  },
  reset() {
    attached = null;
    set(NOTHING);
  },
}));

function write({ lists, sent }: Stored) {
  if (attached) note(attached, KEY, JSON.stringify({ lists, sent } satisfies Stored));
}

function load(db: AppDatabase): Stored {
  const stored = parse(noted(db, KEY) ?? "null");
  if (!isJsonObject(stored)) return NOTHING;
  return { lists: listOf(stored.lists).filter(isList), sent: listOf(stored.sent).filter(isSent) };
}

function parse(json: string): unknown {
  try {
    return JSON.parse(json);
  } catch {
    return null;
  }
}

function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

function isList(value: unknown): value is BroadcastList {
  return (
    isJsonObject(value) &&
    typeof value.id === "string" &&
    typeof value.name === "string" &&
    Array.isArray(value.userIds)
  );
}

function isSent(value: unknown): value is BroadcastSent {
  return isJsonObject(value) && typeof value.listId === "string";
}
