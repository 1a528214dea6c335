import { File, UploadType } from "expo-file-system";
import type { FileTransfer } from "./fileContracts";
import { fileStore } from "./fileStore";

export const fileTransfer: FileTransfer = {
  async upload(place, url, headers, { onProgress, signal }) {
    const task = new File(fileStore.addressOf(place)).createUploadTask(url, {
      httpMethod: "POST",
      uploadType: UploadType.BINARY_CONTENT,
      headers,
      mimeType: headers["content-type"],
      onProgress: ({ bytesSent, totalBytes }) => onProgress(bytesSent, totalBytes),
      signal,
    });
    try {
      return await task.uploadAsync();
    } finally {
      task.release();
    }
  },

  async download(url, headers, to) {
    const file = new File(fileStore.addressOf(to));
    file.parentDirectory.create({ intermediates: true, idempotent: true });
    await File.downloadFileAsync(url, file, { headers, idempotent: true });
  },
};
