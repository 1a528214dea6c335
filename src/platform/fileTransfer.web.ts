import type { FileTransfer } from "./fileContracts";
import { blobAt, putBlob } from "./fileStore.web";

export const fileTransfer: FileTransfer = {
  async upload(place, url, headers, { onProgress, signal }) {
    const file = await blobAt(place);
    return new Promise((resolve, reject) => {
      // `fetch` tells no progress of what it sends.
      const request = new XMLHttpRequest();
      request.open("POST", url);
      for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);
      request.upload.onprogress = ({ loaded, total }) => onProgress(loaded, total);
      request.onload = () => resolve({ status: request.status, body: request.responseText });
      request.onerror = () => reject(new Error("Upload failed"));
      request.onabort = request.onerror;
      signal.addEventListener("abort", () => request.abort());
      request.send(file);
    });
  },

  async download(url, headers, to) {
    const answer = await fetch(url, { headers });
    if (!answer.ok) throw new Error(`Download failed: HTTP ${answer.status}`);
    putBlob(to, await answer.blob());
  },
};
