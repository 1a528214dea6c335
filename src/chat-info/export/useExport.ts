import { useEffect, useRef, useState } from "react";
import { db } from "../../db/connection";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { fileStore } from "../../platform/fileStore";
import { sharing } from "../../platform/sharing";
import { getEngine } from "../../sync/engineInUse";
import { tell } from "../../ui/ask";
import { whenSheetsSettled } from "../../ui/sheets";
import { type ExportProgress, exportChat, removeExports } from "./exportChat";

interface ExportOfPage {
  conversationId: string;
  meId: string;
  /** Closes the sheet that shows the progress. */
  onEnd: () => void;
}

/** Writes the chat's messages into a file and hands it to another app. It ends with the page. */
export function useExport({ conversationId, meId, onEnd }: ExportOfPage) {
  const [progress, setProgress] = useState<ExportProgress | null>(null);
  const run = useRef<AbortController | null>(null);
  useEffect(() => () => run.current?.abort(), []);

  /** The sheet keeps its look while it closes, and "Cancel" its effect. */
  const leave = async (ending = run.current) => {
    onEnd();
    await whenSheetsSettled();
    if (run.current !== ending) return;
    run.current = null;
    setProgress(null);
  };
  const cancel = () => {
    run.current?.abort();
    run.current = null;
    void leave();
  };

  const startExport = async (withMedia: boolean) => {
    if (run.current) return;
    run.current = new AbortController();
    const { signal } = run.current;
    // What was cancelled may still be ending, and has no say in what the page shows.
    const onProgress = (next: ExportProgress) => signal.aborted || setProgress(next);
    onProgress({ stage: "history", messages: 0 });
    try {
      const file = await exportChat(db, getEngine(), {
        ...{ conversationId, meId, withMedia, onProgress, signal },
      });
      await leave();
      if (signal.aborted) removeExports();
      else if (file)
        await sharing.file(fileStore.addressOf(file.place), { mime: file.mimeType, title: file.title });
    } catch (error) {
      if (signal.aborted) return;
      await leave();
      void tell(t("Something went wrong"), errorMessage(error));
    }
  };
  return { progress, startExport, cancel };
}
