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

  async download(url, headers, to, { onProgress, signal }) {
    const answer = await fetch(url, { headers, signal });
    if (!answer.ok) throw new Error(`Download failed: HTTP ${answer.status}`);
    let moved = 0;
    const watching = new TransformStream<Uint8Array, Uint8Array>({
      transform(piece, out) {
        moved += piece.length;
        onProgress(moved, 0);
        out.enqueue(piece);
      },
    });
    // The browser keeps it outside of the page's memory, however large it is.
    const { body, headers: about } = answer;
    putBlob(to, await new Response(body?.pipeThrough(watching), { headers: about }).blob());
  },
};
