/*
 * Shows the stickers as a recycled list of rows under a search field. The typed text lives in the
 * outer component, and a deferred copy goes to the memoized inner one, which works out the columns
 * and has trayRows build the rows from the pack, the prefs and the search. Each row is then drawn
 * by its kind. Choices pass through untouched to the cells.
 */
import { LegendList, type LegendListRef } from "@legendapp/list/react-native";
import { memo, type ReactElement, type RefObject, useDeferredValue, useMemo, useRef, useState } from "react";
import { StyleSheet, useWindowDimensions, View } from "react-native";
import { t } from "../../../foundation/i18n";
import { usePrefsStore } from "../../../foundation/prefs";
import type { MySticker } from "../../../foundation/rules/stickerValues";
import { KEPT_TAPS } from "../../../platform/keptTaps";
import { RowKeys, RowsEntry } from "../../../platform/RowKeys";
import { type TrayRow, trayRows } from "../../../stickers/trayRows";
import { STICKERS, type Sticker } from "../../../ui/art";
import { SheetScroll, useSheetWidth } from "../../../ui/Sheet";
import { TapPause } from "../../../ui/TapPause";
import { ThemedText } from "../../../ui/Text";
import { Spacing } from "../../../ui/theme";
import { OwnStickerCell, PackStickerCell, TileCell } from "./StickerCells";
import { TraySearch } from "./TraySearch";

export interface TrayLook {
  /** The window has room for little more than the search field, which then scrolls away. */
  isLow: boolean;
}

export interface StickerListProps {
  onPick: (sticker: Sticker) => void;
  onPickMine: (sticker: MySticker) => void;
  onMake: () => void;
  onImport: () => void;
}

/**
 * One row of the list, told apart by its kind: a heading, a line of pack stickers, a line of own
 * cells, a hint, or word that nothing was found.
 */
type Row = TrayRow<Sticker>;

const FEWEST_COLUMNS = 4;
/** On a phone lying on its side there are more columns instead of cells higher than the list. */
const CELL = 96;
/**
 * Taken off the sheet's width when cells are measured and added again as padding around each row.
 * Both uses must agree, or the rows no longer fit.
 */
const MARGIN = Spacing.three;

/** All stickers, those used most on top, and a field that finds them by word and emoji. */
export function StickerList({ isLow, ...choices }: StickerListProps & TrayLook) {
  const { height } = useWindowDimensions();
  const list = useRef<LegendListRef>(null);
  const [typed, setTyped] = useState("");
  // The field shows typed at once, while the list may lag behind with the earlier text. Building
  // rows for many stickers thus does not hold up the keyboard.
  const wanted = useDeferredValue(typed);

  // Goes back to the top with each change, so the first matches are in sight however far down the
  // list was.
  const type = (text: string) => {
    setTyped(text);
    void list.current?.scrollToOffset({ offset: 0, animated: false });
  };
  const search = <TraySearch label={t("Search stickers")} typed={typed} onType={type} />;

  // The height is fixed at a share of the window, 480 in one of 800, so the tray does not shrink
  // when a search leaves few rows.
  return (
    <View style={[styles.tray, { height: 0.6 * height }]}>
      {!isLow && search}
      <FoundStickers list={list} wanted={wanted} header={isLow ? search : undefined} {...choices} />
    </View>
  );
}

/**
 * The header is given only in a low window, where the search field scrolls with the rows.
 * Otherwise the field stands above the list and this stays undefined.
 */
interface FoundStickersProps extends StickerListProps {
  list: RefObject<LegendListRef | null>;
  wanted: string;
  header?: ReactElement;
}

/** Each letter shows in the field before this is drawn anew. */
const FoundStickers = memo(function FoundStickers({ list, wanted, header, ...choices }: FoundStickersProps) {
  const width = useSheetWidth() - 2 * MARGIN;
  // A width of 358 has room for 3 cells of 96, so the minimum of 4 applies and each is 89 wide. A
  // width of 700 gives 7 columns of 100.
  const columns = Math.max(FEWEST_COLUMNS, Math.floor(width / CELL));
  // Rounded down, so a full row is never wider than the space between the margins. A few points
  // may stay free on the right.
  const cellSize = Math.floor(width / columns);
  // Three separate selectors, each returning a stored value as it is. One selector that built a
  // new object would look changed at every update of the prefs.
  const favoriteStickers = usePrefsStore((prefs) => prefs.favoriteStickers);
  const recentStickers = usePrefsStore((prefs) => prefs.recentStickers);
  const myStickers = usePrefsStore((prefs) => prefs.myStickers);
  // Rows are built anew when the prefs, the search or the number of columns change. A new width
  // with the same columns keeps them and changes the cell size alone.
  const rows = useMemo(
    () => trayRows(STICKERS, { favoriteStickers, recentStickers, myStickers }, wanted, columns),
    [favoriteStickers, recentStickers, myStickers, wanted, columns],
  );

  // Views are recycled between rows of the same kind, so a heading is not turned into a line of
  // stickers. Rows of cells have a known height, the cell size, while rows of text return
  // undefined and are measured. Since the size is not part of the rows, it is also passed as extra
  // data, so that visible rows follow when it changes.
  return (
    <RowKeys style={styles.fill}>
      <RowsEntry />
      <SheetScroll>
        <LegendList
          ref={list}
          data={rows}
          keyExtractor={(_: Row, index: number) => String(index)}
          getItemType={({ kind }: Row) => kind}
          getFixedItemSize={({ kind }: Row) => (kind === "pack" || kind === "mine" ? cellSize : undefined)}
          renderItem={({ item }: { item: Row }) => <TrayLine row={item} cellSize={cellSize} {...choices} />}
          extraData={cellSize}
          ListHeaderComponent={header}
          recycleItems
          {...KEPT_TAPS}
          style={styles.fill}
        />
      </SheetScroll>
      <TapPause order={[...favoriteStickers, ...myStickers.map(({ id }) => id)].join()} />
    </RowKeys>
  );
});

interface TrayLineProps extends StickerListProps {
  row: Row;
  cellSize: number;
}

/**
 * Draws one row by its kind. In rows of cells the place serves as key, so a recycled row keeps its
 * views and gives them other stickers instead of building new ones.
 */
function TrayLine({ row, cellSize, onPick, onPickMine, onMake, onImport }: TrayLineProps) {
  switch (row.kind) {
    case "label":
      return (
        <ThemedText type="caption" secondary accessibilityRole="header" style={styles.label}>
          {row.text}
        </ThemedText>
      );
    case "pack":
      return (
        <View style={styles.cells}>
          {row.stickers.map((sticker, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a view is used again for the sticker that takes its place
            <PackStickerCell key={place} size={cellSize} sticker={sticker} onPick={onPick} />
          ))}
        </View>
      );
    case "mine":
      // The cells mix two words with sticker records. The tiles are drawn first, making before
      // importing, and the stickers follow in their own order, with places counted after the words
      // are filtered out.
      return (
        <View style={styles.cells}>
          {row.cells.includes("make") && (
            <TileCell size={cellSize} icon="add" label={t("Make a sticker from a photo")} onPress={onMake} />
          )}
          {row.cells.includes("import") && (
            <TileCell
              size={cellSize}
              icon="download-outline"
              label={t("Import stickers")}
              onPress={onImport}
            />
          )}
          {row.cells.filter(isSticker).map((sticker, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: as above
            <OwnStickerCell key={place} size={cellSize} sticker={sticker} onPick={onPickMine} />
          ))}
        </View>
      );
    case "hint":
      return (
        <ThemedText type="small" secondary style={styles.words}>
          {t("Hold a Tolvex sticker to star it: starred ones come first.")}
        </ThemedText>
      );
    case "nothing":
      return (
        <ThemedText secondary style={styles.words}>
          {t("No stickers for “{query}”. Try a word like love, jaja or fiesta, or an emoji.", {
            query: row.query,
          })}
        </ThemedText>
      );
  }
}

/**
 * The words are strings and stickers are records, so the type is enough to tell them apart.
 * Written as a type guard, it lets the filter above return stickers without a cast.
 */
function isSticker(cell: "make" | "import" | MySticker): cell is MySticker {
  return typeof cell !== "string";
}

const styles = StyleSheet.create({
  tray: { flexShrink: 1 },
  fill: { flex: 1 },
  label: {
    letterSpacing: 0.6,
    paddingBottom: Spacing.one,
    paddingHorizontal: MARGIN,
    paddingTop: Spacing.two,
  },
  cells: { flexDirection: "row", paddingHorizontal: MARGIN },
  words: { padding: Spacing.four, textAlign: "center" },
});
