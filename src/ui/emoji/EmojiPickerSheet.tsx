import { lazy, Suspense } from "react";
import { useWindowDimensions, View } from "react-native";
import { t } from "../../foundation/i18n";
import { BottomSheet } from "../Sheet";

const EmojiKeyboard = lazy(async () => {
  const [keyboard, { loadEmojiNames }] = await Promise.all([
    import("./EmojiKeyboard"),
    import("./emojiNames"),
  ]);
  await loadEmojiNames();
  return keyboard;
});

interface EmojiPickerSheetProps {
  visible: boolean;
  title?: string;
  /** Marked as chosen. */
  selected?: string[];
  /** The sheet stays open: its owner closes it. */
  onPick: (emoji: string) => void;
  onClose: () => void;
}

const TALLEST = 400;
/** A phone on its side: there the emoji take all the room that a sheet may have. */
const SHORT_WINDOW = 480;
const NONE: string[] = [];

export function EmojiPickerSheet({
  visible,
  title,
  selected = NONE,
  onPick,
  onClose,
}: EmojiPickerSheetProps) {
  const { height } = useWindowDimensions();
  return (
    <BottomSheet ownScroll visible={visible} title={title ?? t("React with")} onClose={onClose}>
      <View
        style={{
          height: Math.min(TALLEST, Math.round(height < SHORT_WINDOW ? 0.6 * height : 0.45 * height)),
        }}
      >
        <Suspense>
          <EmojiKeyboard selected={selected} onPick={onPick} />
        </Suspense>
      </View>
    </BottomSheet>
  );
}
