/*
 * Draws the square cells of the tray: stickers from the pack, the user's own stickers, and tiles
 * that start something. Both sticker cells go through one wrapper, which adds a vibration and
 * leaves touch handling to CellSurface. A tap is passed up to the parent. A hold is settled here:
 * it changes the favorites in the prefs store, or asks and then deletes an own sticker.
 */
import { Image } from "expo-image";
import { memo, useMemo } from "react";
import { Pressable, StyleSheet, View } from "react-native";
import { t } from "../../../foundation/i18n";
import { usePrefsStore } from "../../../foundation/prefs";
import { type MySticker, toggledFavorite } from "../../../foundation/rules/stickerValues";
import { Picture } from "../../../platform/Picture";
import { ROW_FOCUS } from "../../../platform/RowKeys";
import { deleteSticker, stickerUri } from "../../../stickers/myStickers";
import type { Sticker } from "../../../ui/art";
import { confirm } from "../../../ui/ask";
import { triggerHaptic } from "../../../ui/haptics";
import { Icon, type IconName } from "../../../ui/Icon";
import { Radius, useTheme } from "../../../ui/theme";
import { toast } from "../../../ui/toast";
import { CellSurface } from "./CellSurface";
import { CELL_GAP, type CellSurfaceProps } from "./cellLook";

interface PackStickerCellProps {
  size: number;
  sticker: Sticker;
  /**
   * The memo below compares this by identity, as it does the size and the sticker. A function made
   * anew for each render would draw every cell again.
   */
  onPick: (sticker: Sticker) => void;
}

/** Held, it becomes a favorite, or is one no longer. */
export const PackStickerCell = memo(function PackStickerCell({
  size,
  sticker,
  onPick,
}: PackStickerCellProps) {
  const { id, label, source } = sticker;
  // The selector gives a yes or no instead of the list, so starring one sticker redraws the cell
  // whose answer changed and not all the others.
  const isFavorite = usePrefsStore(({ favoriteStickers }) => favoriteStickers.includes(id));
  return (
    <StickerCell
      size={size}
      label={t("Send {label} sticker", { label })}
      hint={isFavorite ? t("Hold to unstar it") : t("Hold to star it")}
      holdLabel={isFavorite ? t("Remove from favorite stickers") : t("Add to favorite stickers")}
      onPress={() => onPick(sticker)}
      onHold={() => toggleFavorite(sticker)}
    >
      <Image
        accessibilityLabel=""
        source={source}
        recyclingKey={id}
        contentFit="contain"
        style={styles.picture}
      />
    </StickerCell>
  );
});

/**
 * Reads the favorites at the moment of the hold, not from the last render, so two quick changes
 * build on each other. The toast is chosen by looking in the new list, and so tells what was
 * stored.
 */
function toggleFavorite({ id, label }: Sticker) {
  const { favoriteStickers, set } = usePrefsStore.getState();
  const favorites = toggledFavorite(favoriteStickers, id);
  set({ favoriteStickers: favorites });
  toast(
    favorites.includes(id)
      ? t("{label} is in your favorites", { label })
      : t("{label} is no longer a favorite", { label }),
  );
}

interface OwnStickerCellProps {
  size: number;
  sticker: MySticker;
  onPick: (sticker: MySticker) => void;
}

/** Its own record stays the same while others change, as their backup makes them do one after the other. */
export const OwnStickerCell = memo(function OwnStickerCell({ size, sticker, onPick }: OwnStickerCellProps) {
  const { id, file } = sticker;
  // Depends on the file name alone: the picture gets the same source object even when the cell is
  // drawn again for another reason.
  const source = useMemo(() => ({ uri: stickerUri({ file }) }), [file]);
  // The picture needs its size in numbers, so the padding on both sides is taken off by hand. A
  // cell of 96 with a gap of 4 leaves 88.
  const edge = size - 2 * CELL_GAP;
  return (
    <StickerCell
      size={size}
      label={t("Send your sticker")}
      hint={t("Hold to delete it")}
      holdLabel={t("Delete")}
      onPress={() => onPick(sticker)}
      onHold={() => void deleteIfSure(id)}
    >
      <Picture
        source={source}
        // Rows are filled before they come into sight, where nobody sees the old picture wait for the new one.
        recyclingKey=""
        fit="contain"
        size={{ borderRadius: Radius.sm, height: edge, width: edge }}
      />
    </StickerCell>
  );
});

/**
 * Deletion waits for the answer, and a refusal changes nothing. Only the id is carried across the
 * wait, so a record that changes in the meantime does no harm.
 */
async function deleteIfSure(id: string) {
  const isSure = await confirm({
    title: t("Delete this sticker?"),
    message: t("It goes from your stickers, here and in your encrypted backup."),
    action: t("Delete"),
    destructive: true,
  });
  if (isSure) deleteSticker(id);
}

/**
 * Puts the vibration before the action, light for a tap and medium for a hold. The two callbacks
 * come after the spread props, so they replace nothing by accident, and the picture travels along
 * as children.
 */
function StickerCell({ onPress, onHold, ...surface }: CellSurfaceProps) {
  return (
    <CellSurface
      {...surface}
      onPress={() => {
        triggerHaptic("light");
        onPress();
      }}
      onHold={() => {
        triggerHaptic("medium");
        onHold();
      }}
    />
  );
}

/**
 * Unlike a sticker cell, a tile has no hold and no vibration of its own, and it is not memoized.
 */
interface TileCellProps {
  size: number;
  icon: IconName;
  label: string;
  onPress: () => void;
}

/** Where new stickers come from. */
export function TileCell({ size, icon, label, onPress }: TileCellProps) {
  const theme = useTheme();
  return (
    <Pressable
      {...ROW_FOCUS}
      accessibilityRole="button"
      accessibilityLabel={label}
      onPress={onPress}
      style={[styles.tileCell, { height: size, width: size }]}
    >
      {({ pressed }) => (
        <View
          style={[
            styles.tile,
            { borderColor: theme.textTertiary },
            pressed && { backgroundColor: theme.surfaceRaised },
          ]}
        >
          <Icon name={icon} size={26} color={theme.accent} />
        </View>
      )}
    </Pressable>
  );
}

/**
 * The negative outline offset draws the focus ring inside the tile's edge, where neighboring cells
 * and the edge of the list do not cut it off. The tile and the sticker cells share the same
 * padding, so they line up in one row.
 */
const styles = StyleSheet.create({
  tileCell: { outlineOffset: -2, padding: CELL_GAP },
  picture: { height: "100%", width: "100%" },
  tile: {
    alignItems: "center",
    borderRadius: Radius.md,
    borderStyle: "dashed",
    borderWidth: 1,
    flex: 1,
    justifyContent: "center",
  },
});
