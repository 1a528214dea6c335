/*
 * Runs an import from the picker to the closing toast, and hands the picked files to forgetPicked
 * however it ends.
 */
import { errorMessage } from "../../../foundation/errorMessage";
import { t } from "../../../foundation/i18n";
import {
  forgetPicked,
  importStickers,
  importSummary,
  type PickedFile,
} from "../../../stickers/importStickers";
import { pickStickerFiles } from "../../../stickers/pickStickerFiles";
import { toast } from "../../../ui/toast";

/** Lets the person choose pictures and zip archives, and says what came of them. */
export async function importFromFiles() {
  // Declared before the try so that the finally can reach it; still empty if the picker itself
  // throws.
  let files: PickedFile[] = [];
  try {
    files = await pickStickerFiles();
    // Nothing picked ends it without a toast, though the finally still runs.
    if (files.length === 0) return;
    toast(t("Importing stickers…"));
    const result = await importStickers(files);
    toast(importSummary(result), result.added > 0 ? "success" : "info");
  } catch (error) {
    toast(errorMessage(error), "error");
  } finally {
    forgetPicked(files);
  }
}
