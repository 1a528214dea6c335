import type { FileTransfer, TransferWatch } from "./fileContracts";
import { blobAt, putBlob } from "./fileStore.web";

export const fileTransfer: FileTransfer = {
  async upload(place, url, headers, watch) {
    const { status, responseText: body } = await transfer(url, headers, watch, await blobAt(place));
    return { status, body };
  },

  async download(url, headers, to, watch) {
    const { status, response } = await transfer(url, headers, watch);
    if (status < 200 || status > 299) throw new Error(`Download failed: HTTP ${status}`);
    putBlob(to, response);
  },
};

/**
 * `fetch` tells no progress of what it sends, and of what it gets only when all of it goes through the page. This way
 * the browser keeps a file outside of the page's memory, however large it is.
 */
function transfer(
  url: string,
  headers: Record<string, string>,
  { onProgress, signal }: TransferWatch,
  file?: Blob,
): Promise<XMLHttpRequest> {
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    request.open(file ? "POST" : "GET", url);
    for (const [name, value] of Object.entries(headers)) request.setRequestHeader(name, value);
    if (!file) request.responseType = "blob";
    const moving = file ? request.upload : request;
    moving.onprogress = ({ loaded, total }) => onProgress(loaded, total);
    request.onload = () => resolve(request);
    request.onerror = () => reject(new Error("The transfer failed"));
    request.onabort = request.onerror;
    signal.addEventListener("abort", () => request.abort());
    request.send(file);
  });
}
