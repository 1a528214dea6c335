/*
 * Keeps the user's preferences in a zustand store and, while a database is attached, as one JSON
 * text in its notes. `hydrate` attaches the database and loads the text field by field; from then
 * on each `set` writes the whole record again, and `reset` detaches it. The setters for a single
 * chat go through `set` too, so there is one place that writes. A new preference needs a default,
 * which also puts it among the stored fields, and a check in `loadPrefs`.
 */
import { create } from "zustand";
import type { AppDatabase } from "../db/handle";
import { note, noted } from "../db/notes";
import { isJsonObject } from "../model/json";
import { isAccentName } from "./rules/accentNames";
import { type CallDataSaver, isCallDataSaver } from "./rules/dataSaver";
import { DEFAULT_QUICK_REACTIONS, quickReactionsFrom, recentEmojiFrom } from "./rules/reactionRules";
import {
  type GoneSticker,
  goneStickersFrom,
  MAX_RECENT_STICKERS,
  type MySticker,
  myStickersFrom,
  stickerIdsFrom,
} from "./rules/stickerValues";
import { VOICE_SPEEDS } from "./rules/voiceValues";

/** What the user chose on this phone, for one account. What the service must know stands in the user's record. */
export interface Prefs {
  linkPreviews: boolean;
  appLock: boolean;
  lockAfterSeconds: number;
  /**
   * Null for no wallpaper, which is also what a chat without its own choice then gets.
   */
  defaultWallpaper: string | null;
  /** By chat id; `NO_WALLPAPER` keeps the default one away. */
  wallpapers: Record<string, string>;
  accent: string;
  textScale: number;
  /** Accent names by chat id. */
  bubbleColors: Record<string, string>;
  callsAsked: boolean;
  blockScreenshots: boolean;
  quickReactions: string[];
  recentEmoji: string[];
  voiceSpeed: number;
  callDataSaver: CallDataSaver;
  crashReports: boolean;
  /** The check-up card stays away until then, in ms. */
  checkupNudgeAfter: number;
  recentStickers: string[];
  favoriteStickers: string[];
  myStickers: MySticker[];
  /** Removed here; their backup entry and the service's copy are still to go. */
  goneStickers: GoneSticker[];
  /** The recovery phrase is asked for after this time; `streak` counts the right answers so far. */
  phraseCheck: { after: number; streak: number };
  skippedBuild: string | null;
  lockedChats: string[];
  mediaKeepBytes: number;
  voiceOnMobile: boolean;
}

interface PrefsActions {
  set(changes: Partial<Prefs>): void;
  /** Null takes the chat's own choice away. */
  setWallpaper(chatId: string, wallpaper: string | null): void;
  setBubbleColor(chatId: string, accent: string | null): void;
  /** From here on changes are stored. */
  hydrate(db: AppDatabase): void;
  /** At sign-out. */
  reset(): void;
}

const MIB = 1024 * 1024;

/**
 * Loading accepts exactly these values, here and in the next list. If one is taken out, whoever
 * had chosen it gets the default again.
 */
export const TEXT_SCALES = [0.9, 1, 1.15, 1.3];
export const MEDIA_KEEP_CHOICES = [256 * MIB, 512 * MIB, 1024 * MIB, 2048 * MIB];
export const NO_WALLPAPER = "none";

/**
 * The keys here also decide what `store` writes.
 */
export const DEFAULT_PREFS: Prefs = {
  linkPreviews: true,
  appLock: false,
  lockAfterSeconds: 0,
  defaultWallpaper: null,
  wallpapers: {},
  accent: "violet",
  textScale: 1,
  bubbleColors: {},
  callsAsked: false,
  blockScreenshots: false,
  quickReactions: [...DEFAULT_QUICK_REACTIONS],
  recentEmoji: [],
  voiceSpeed: 1,
  callDataSaver: "off",
  crashReports: true,
  checkupNudgeAfter: 0,
  recentStickers: [],
  favoriteStickers: [],
  myStickers: [],
  goneStickers: [],
  phraseCheck: { after: 0, streak: 0 },
  skippedBuild: null,
  lockedChats: [],
  mediaKeepBytes: 512 * MIB,
  voiceOnMobile: true,
};

const STORED_AS = "prefs";

/**
 * Null before `hydrate` and after `reset`: changes then live in memory only.
 */
let attached: AppDatabase | null = null;

export const usePrefsStore = create<Prefs & PrefsActions>()((setState, getState) => ({
  ...defaults(),
  set(changes) {
    // Zustand merges only the top level, so a map such as `wallpapers` must be passed whole, with
    // the entries of the other chats.
    setState(changes);
    // Read again after the merge, so that the record holds the new values along with the unchanged
    // ones.
    if (attached) store(attached, getState());
  },
  setWallpaper(chatId, wallpaper) {
    getState().set({ wallpapers: withEntry(getState().wallpapers, chatId, wallpaper) });
  },
  setBubbleColor(chatId, accent) {
    getState().set({ bubbleColors: withEntry(getState().bubbleColors, chatId, accent) });
  },
  // Goes past `set`, so loading writes nothing: a damaged field is mended in memory, and in the
  // database with the next change. The loaded record has every field, so nothing set earlier
  // remains.
  hydrate(db) {
    attached = db;
    setState(loadPrefs(db));
  },
  // The stored record stays as it is, and changes made from here on do not reach it. The next
  // `hydrate` finds the old choices again.
  reset() {
    attached = null;
    setState(defaults());
  },
}));

/** False at a start without a screen: the store then shows defaults, whatever the user chose. */
export function hasLoadedPrefs(): boolean {
  return attached !== null;
}

/**
 * With "stars" as the default, a chat with "waves" gets "waves", one with "none" gets null, and
 * one without an entry gets "stars".
 */
export function wallpaperIdFor(prefs: Prefs, chatId: string): string | null {
  const own = prefs.wallpapers[chatId];
  if (own === NO_WALLPAPER) return null;
  return own ?? prefs.defaultWallpaper;
}

/** Each field stands alone: a damaged one falls back to its default and spoils no other. */
export function loadPrefs(db: AppDatabase): Prefs {
  // A missing note is read as the JSON text "null", so it takes the same way to the defaults as
  // broken JSON.
  const stored = parse(noted(db, STORED_AS) ?? "null");
  if (!isJsonObject(stored)) return defaults();

  const fallback = defaults();
  // The cast rests on `isValid` alone, so the check must be as strict as the field's type. A
  // stored null in `defaultWallpaper` or `skippedBuild` fails `isText`, but the default it falls
  // back to is null as well.
  const keep = <Field extends keyof Prefs>(field: Field, isValid: (value: unknown) => boolean) =>
    isValid(stored[field]) ? (stored[field] as Prefs[Field]) : fallback[field];

  return {
    linkPreviews: keep("linkPreviews", isBoolean),
    appLock: keep("appLock", isBoolean),
    lockAfterSeconds: keep("lockAfterSeconds", isNotNegative),
    defaultWallpaper: keep("defaultWallpaper", isText),
    wallpapers: entriesWhere(stored.wallpapers, isText),
    accent: keep("accent", isAccentName),
    textScale: keep("textScale", isOneOf(TEXT_SCALES)),
    bubbleColors: entriesWhere(stored.bubbleColors, isAccentName),
    callsAsked: keep("callsAsked", isBoolean),
    blockScreenshots: keep("blockScreenshots", isBoolean),
    quickReactions: quickReactionsFrom(stored.quickReactions),
    recentEmoji: recentEmojiFrom(stored.recentEmoji),
    voiceSpeed: keep("voiceSpeed", isOneOf(VOICE_SPEEDS)),
    callDataSaver: keep("callDataSaver", isCallDataSaver),
    crashReports: keep("crashReports", isBoolean),
    checkupNudgeAfter: keep("checkupNudgeAfter", (value) => typeof value === "number"),
    recentStickers: stickerIdsFrom(stored.recentStickers, MAX_RECENT_STICKERS),
    favoriteStickers: stickerIdsFrom(stored.favoriteStickers),
    myStickers: myStickersFrom(stored.myStickers),
    goneStickers: goneStickersFrom(stored.goneStickers),
    phraseCheck: keep("phraseCheck", isPhraseCheck),
    skippedBuild: keep("skippedBuild", isText),
    lockedChats: Array.isArray(stored.lockedChats) ? stored.lockedChats.filter(isText) : [],
    mediaKeepBytes: keep("mediaKeepBytes", isOneOf(MEDIA_KEEP_CHOICES)),
    voiceOnMobile: keep("voiceOnMobile", isBoolean),
  };
}

/**
 * The state also carries the store's actions; picking the fields by the keys of the defaults
 * leaves them out.
 */
function store(db: AppDatabase, state: Prefs) {
  const fields = Object.keys(DEFAULT_PREFS) as (keyof Prefs)[];
  const values = Object.fromEntries(fields.map((field) => [field, state[field]]));
  note(db, STORED_AS, JSON.stringify(values));
}

/**
 * A shallow copy: apart from `quickReactions`, the lists and maps are the very ones in
 * `DEFAULT_PREFS`. Replace them, as `withEntry` does, and never change them in place, or the
 * defaults change too.
 */
function defaults(): Prefs {
  return { ...DEFAULT_PREFS, quickReactions: [...DEFAULT_QUICK_REACTIONS] };
}

/**
 * Gives a new map and leaves the old one untouched. From { a: "waves", b: "none" }, null for "a"
 * gives { b: "none" }; null for an unknown chat gives an equal copy.
 */
function withEntry(entries: Record<string, string>, chatId: string, value: string | null) {
  const { [chatId]: _replaced, ...others } = entries;
  return value === null ? others : { ...others, [chatId]: value };
}

/**
 * Drops bad entries one by one: { a: "stars", b: 3 } becomes { a: "stars" }. `isValid` must accept
 * nothing but strings, since the result is typed by its word.
 */
function entriesWhere(stored: unknown, isValid: (value: unknown) => boolean): Record<string, string> {
  if (!isJsonObject(stored)) return {};
  return Object.fromEntries(
    Object.entries(stored).filter((entry): entry is [string, string] => isValid(entry[1])),
  );
}

function parse(json: string): unknown {
  try {
    return JSON.parse(json);
  } catch {
    return null;
  }
}

function isText(value: unknown): value is string {
  return typeof value === "string";
}

function isBoolean(value: unknown) {
  return typeof value === "boolean";
}

function isNotNegative(value: unknown) {
  return typeof value === "number" && value >= 0;
}

/**
 * Compares exactly: a text scale of 1.2 is refused, not moved to the nearest choice.
 */
function isOneOf(choices: readonly unknown[]) {
  return (value: unknown) => choices.includes(value);
}

/**
 * Judged as one value: if either number is bad, both fall back to 0.
 */
function isPhraseCheck(value: unknown) {
  return (
    isJsonObject(value) &&
    isNotNegative(value.after) &&
    isNotNegative(value.streak) &&
    Number.isInteger(value.streak)
  );
}
