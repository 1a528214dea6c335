import { openAsBlob } from "node:fs";
import type { FileTransfer } from "./fileContracts";
import { fileStore, pathAt } from "./fileStore";

export const fileTransfer: FileTransfer = {
  async upload(place, url, headers, { onProgress, signal }) {
    const file = await openAsBlob(pathAt(place));
    const answer = await fetch(url, { method: "POST", headers, body: file, signal });
    onProgress(file.size, file.size);
    return { status: answer.status, body: await answer.text() };
  },

  async download(url, headers, to, { signal }) {
    const answer = await fetch(url, { headers, signal });
    if (!answer.ok) throw new Error(`Download failed: HTTP ${answer.status}`);
    const file = await fileStore.write(to);
    await file.append(new Uint8Array(await answer.arrayBuffer()));
    await file.finish();
  },
};
