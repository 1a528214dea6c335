/*
 * Turns the sticker pack, the person's preferences and the search text into a flat list of rows.
 * `stickerQuery` decides between two layouts: with a query only matching stickers are listed,
 * without one favourites, recent ones, the person's own and the whole pack follow each other. Both
 * build their parts with `section`, which puts a label above rows of at most `columns` cells.
 */
import { t } from "../foundation/i18n";
import type { Prefs } from "../foundation/prefs";
import type { MySticker } from "../foundation/rules/stickerValues";
import { stickerMatches, stickerQuery } from "./stickerSearch";

/** One of the app's own stickers. */
interface PackSticker {
  id: string;
  emoji: string;
  label: string;
}

export type TrayRow<Sticker extends PackSticker = PackSticker> =
  | { kind: "label"; text: string }
  | { kind: "pack"; stickers: Sticker[] }
  /** With the tiles that make one of a photo and import some. */
  | { kind: "mine"; cells: ("make" | "import" | MySticker)[] }
  /** How to make a sticker a favourite. */
  | { kind: "hint" }
  | { kind: "nothing"; query: string };

const PACK_NAME = "TOLVEX";

/** What the sticker tray lists while `typed` stands in its search field. */
export function trayRows<Sticker extends PackSticker>(
  pack: readonly Sticker[],
  prefs: Pick<Prefs, "favoriteStickers" | "recentStickers" | "myStickers">,
  typed: string,
  columns: number,
): TrayRow<Sticker>[] {
  const query = stickerQuery(typed);
  const ofPack = (label: string, stickers: readonly Sticker[]): TrayRow<Sticker>[] =>
    section(label, stickers, columns, (part) => ({ kind: "pack", stickers: part }));
  const ofMine = (cells: ("make" | "import" | MySticker)[]): TrayRow<Sticker>[] =>
    section(t("MY STICKERS"), cells, columns, (part) => ({ kind: "mine", cells: part }));

  if (query) {
    // Ids are searched with spaces for hyphens, so "thumbs up" finds `thumbs-up` whatever its
    // label says.
    const namesOf = ({ label, id }: Sticker) => [label, id.replaceAll("-", " ")];
    const rows = [
      ...ofPack(
        PACK_NAME,
        pack.filter((one) => stickerMatches(query, { emoji: [one.emoji], names: namesOf(one) })),
      ),
      ...ofMine(prefs.myStickers.filter(({ emoji }) => stickerMatches(query, { emoji }))),
    ];
    // The tiles are left out of a search, so both sections can be empty, labels included.
    return rows.length > 0 ? rows : [{ kind: "nothing", query: typed.trim() }];
  }

  // Keeps the order of the ids and skips those that the pack doesn't have.
  const packStickers = (ids: string[]) => ids.flatMap((id) => pack.find((one) => one.id === id) ?? []);
  const favorites = packStickers(prefs.favoriteStickers);
  // Comparing objects is enough, as both lists hold the pack's own.
  const recent = packStickers(prefs.recentStickers).filter((one) => !favorites.includes(one));
  return [
    ...ofPack(t("FAVORITES"), favorites),
    ...ofPack(t("RECENT"), recent),
    ...ofMine(["make", "import", ...prefs.myStickers]),
    ...ofPack(PACK_NAME, pack),
    ...(favorites.length === 0 ? [{ kind: "hint" } as const] : []),
  ];
}

/** Nothing at all for an empty one. */
function section<Cell, Row>(
  label: string,
  cells: readonly Cell[],
  columns: number,
  row: (cells: Cell[]) => Row,
) {
  const rows: (Row | { kind: "label"; text: string })[] = [];
  // `columns` has to be above zero, or `start` would never move on. Nine cells in four columns
  // give rows of 4, 4 and 1.
  for (let start = 0; start < cells.length; start += columns)
    rows.push(row(cells.slice(start, start + columns)));
  return rows.length > 0 ? [{ kind: "label" as const, text: label }, ...rows] : [];
}
