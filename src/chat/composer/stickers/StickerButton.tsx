/*
 * Shows the button that opens the sticker tray and carries out what is chosen there. The tray and
 * the import sheet share one state, so at most one of the two is visible, while the maker sheet
 * follows the state of its own hook. The send guard is asked before the tray opens. Choices come
 * back as callbacks, which close the sheet and then start the sending, the making or the import.
 */
import { useState } from "react";
import { t } from "../../../foundation/i18n";
import { IconButton } from "../../../ui/IconButton";
import { OnceWanted } from "../../../ui/OnceWanted";
import { useTheme } from "../../../ui/theme";
import { useChatControls } from "../../chatControls";
import { useSendGuard } from "../../security/sendGuard";
import { importFromFiles } from "./importFromFiles";
import { StickerImportSheet } from "./StickerImportSheet";
import { StickerMakerSheet } from "./StickerMakerSheet";
import { StickerTray } from "./StickerTray";
import { sendGif, sendMySticker, sendSticker } from "./sendStickers";
import { useStickerMaker } from "./useStickerMaker";

/** Opens the tray of stickers and GIFs, and sees each choice through. */
export function StickerButton() {
  const theme = useTheme();
  const controls = useChatControls();
  const guard = useSendGuard();
  const maker = useStickerMaker(controls);
  // Going from the tray to the import is a single change of this value, which hides one sheet and
  // shows the other. Null hides both.
  const [sheet, setSheet] = useState<"tray" | "import" | null>(null);
  const close = () => setSheet(null);
  return (
    <>
      <IconButton
        icon="happy-outline"
        variant="plain"
        iconSize={24}
        color={theme.textSecondary}
        haptic="selection"
        accessibilityLabel={t("Stickers")}
        onPress={() => guard.run(() => setSheet("tray"))}
      />
      <OnceWanted isWanted={sheet === "tray"}>
        <StickerTray
          visible={sheet === "tray"}
          onPick={(sticker) => {
            close();
            sendSticker(controls, sticker);
          }}
          onPickMine={(sticker) => {
            close();
            sendMySticker(controls, sticker);
          }}
          onPickGif={(gif) => {
            close();
            // Not waited for: the tray is already closing while the GIF is being sent, and nothing
            // here depends on the outcome.
            void sendGif(controls, gif);
          }}
          onMake={() => {
            // The tray closes first, because the maker has a sheet of its own that shows as soon
            // as its making is no longer null.
            close();
            void maker.makeStickerFromPhoto();
          }}
          onImport={() => setSheet("import")}
          onClose={close}
        />
      </OnceWanted>
      <OnceWanted isWanted={sheet === "import"}>
        <StickerImportSheet
          visible={sheet === "import"}
          onChoose={() => {
            close();
            void importFromFiles();
          }}
          onClose={close}
        />
      </OnceWanted>
      <OnceWanted isWanted={maker.making !== null}>
        <StickerMakerSheet
          making={maker.making}
          onSend={maker.send}
          onSave={maker.save}
          onClose={maker.close}
        />
      </OnceWanted>
    </>
  );
}
