import type { StoredAttachment } from "../../db/contentMedia";
import { readableCopy } from "../../media-pipeline/readableCopy";
import { sharing } from "../../platform/sharing";
import { whenSheetsSettled } from "../../ui/sheets";

/** In another app. Where none here shows such files, the person chooses what to do with it. */
export async function openFile(file: StoredAttachment) {
  const copy = await readableCopy(file);
  if (!(await sharing.open(copy, file.mime))) await share(copy, file);
}

export async function shareFile(file: StoredAttachment) {
  await share(await readableCopy(file), file);
}

async function share(copy: string, { mime, name = "" }: StoredAttachment) {
  await whenSheetsSettled();
  await sharing.file(copy, { mime, title: name });
}
