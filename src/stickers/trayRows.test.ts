/*
 * Checks the rows of the tray at four columns, with and without a search. `brief` shortens each
 * row to a string, so that a case can list the whole tray in order.
 */
import { expect, test } from "vitest";
import { type MySticker, STICKER_IDS } from "../foundation/rules/stickerValues";
import { type TrayRow, trayRows } from "./trayRows";

const EMOJI: Record<string, string> = { lol: "😂", love: "😍", "thumbs-up": "👍" };
/**
 * Only "hi" has a label unlike its id, which lets a case tell a search by label from one by id.
 */
const PACK = STICKER_IDS.map((id) => ({ id, emoji: EMOJI[id] ?? "❓", label: id === "hi" ? "Hola" : id }));
const mine = (count: number, emoji?: string[]): MySticker[] =>
  Array.from({ length: count }, (_, n) => ({ id: `m${n}`, file: `m${n}.png`, width: 1, height: 1, emoji }));
const NOTHING = { favoriteStickers: [], recentStickers: [], myStickers: [] };

function brief(row: TrayRow) {
  if (row.kind === "label") return row.text;
  if (row.kind === "pack") return row.stickers.map(({ id }) => id).join(" ");
  if (row.kind === "mine")
    return row.cells.map((cell) => (typeof cell === "string" ? cell : cell.id)).join(" ");
  return row.kind;
}

const ALL = ["TOLVEX", ...[0, 4, 8, 12].map((start) => STICKER_IDS.slice(start, start + 4).join(" "))];

// In the second case "gone" is not in the pack and drops out, and "lol" shows only as a favourite.
// Two tiles and seven stickers make nine cells: rows of four, four and one. The hint is missing
// because there is a favourite.
test.each<[string, Partial<typeof NOTHING> | object, string, string[]]>([
  ["only the tiles and the pack", {}, " ", ["MY STICKERS", "make import", ...ALL, "hint"]],
  [
    "favourites and recent ones first, each once",
    { favoriteStickers: ["lol", "gone"], recentStickers: ["hi", "lol"], myStickers: mine(7) },
    "",
    ["FAVORITES", "lol", "RECENT", "hi", "MY STICKERS", "make import m0 m1", "m2 m3 m4 m5", "m6", ...ALL],
  ],
  [
    "what laughs",
    { favoriteStickers: ["hi"], myStickers: mine(1, ["😹"]) },
    "jaja",
    ["TOLVEX", "lol", "MY STICKERS", "m0"],
  ],
  ["a translated name", { myStickers: mine(1) }, "hola", ["TOLVEX", "hi"]],
  ["nothing", { myStickers: mine(1) }, " xyz ", ["nothing"]],
])("shows %s", (_name, prefs, typed, rows) => {
  expect(trayRows(PACK, { ...NOTHING, ...prefs }, typed, 4).map(brief)).toEqual(rows);
});
