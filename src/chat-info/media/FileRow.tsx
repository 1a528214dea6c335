/*
 * Draws one shared file as a row that opens it on a press. A long press, the context menu and the
 * accessibility action all share it instead. Both kinds of work go through `run`, which holds the
 * busy state, shows the spinner and turns a failure into a message.
 */
import { useState } from "react";
import { fileLook } from "../../bubbles/media/fileLook";
import { openFile, shareFile } from "../../bubbles/media/openFile";
import type { SharedFile } from "../../db/sharedContent";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { formatBytes } from "../../media-pipeline/fileNames";
import { ContextMenuArea } from "../../platform/ContextMenuArea";
import { tell } from "../../ui/ask";
import { datePiece } from "../../ui/datePieces";
import { Icon } from "../../ui/Icon";
import { Spinner } from "../../ui/Spinner";
import { ThemedText } from "../../ui/Text";
import { useTheme } from "../../ui/theme";
import { SharedRow } from "./SharedRow";

interface FileRowProps {
  file: SharedFile;
  /** Their first name. */
  sender: string;
}

export function FileRow({ file, sender }: FileRowProps) {
  const theme = useTheme();
  // Belongs to the view and not to the file, which is why the list has to key the row by its file.
  const [isBusy, setBusy] = useState(false);
  const { attachment, at } = file;
  // `||` and not `??`, so an empty name gets the replacement too.
  const name = attachment.name || t("File");
  const { icon, color, label } = fileLook(name, attachment.mime);

  // `shareFile` fits the type of `openFile`, so one function serves both. While one is under way,
  // further presses do nothing, be it for opening or for sharing.
  const run = async (work: typeof openFile, failure: string) => {
    if (isBusy) return;
    setBusy(true);
    try {
      // The name comes after the spread, so the work gets the same name that the row shows, also
      // where the attachment has none.
      await work({ ...attachment, name });
    } catch (error) {
      // Not awaited, so the spinner goes at once and not when the message is closed.
      void tell(failure, errorMessage(error));
    } finally {
      // Runs after success and failure alike; without it, a failed file could not be tried again.
      setBusy(false);
    }
  };
  const share = () => void run(shareFile, t("Could not share"));
  return (
    <ContextMenuArea onOpen={share}>
      <SharedRow
        tint={color}
        sign={
          isBusy ? <Spinner size="small" color="#FFFFFF" /> : <Icon name={icon} size={22} color="#FFFFFF" />
        }
        end={<Icon name="open-outline" size={18} color={theme.textTertiary} />}
        accessibilityRole="button"
        accessibilityHint={t("Long press to share")}
        accessibilityActions={[{ name: "share", label: t("Share") }]}
        onAccessibilityAction={share}
        onPress={() => void run(openFile, t("Could not open the file"))}
        onLongPress={share}
      >
        <ThemedText type="bodyStrong" numberOfLines={1}>
          {name}
        </ThemedText>
        <ThemedText type="small" secondary numberOfLines={1}>
          {[label, formatBytes(attachment.size), sender, datePiece("date", at)].join(" · ")}
        </ThemedText>
      </SharedRow>
    </ContextMenuArea>
  );
}
