import { File, UploadType } from "expo-file-system";
import { type FileTransfer, UNFINISHED } from "./fileContracts";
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

  // Android gives up by itself when nothing comes for ten seconds.
  async download(url, headers, to) {
    // It writes in place: cut short, the first part of a file would pass for all of it.
    const part = new File(fileStore.addressOf(to + UNFINISHED));
    part.parentDirectory.create({ intermediates: true, idempotent: true });
    try {
      await File.downloadFileAsync(url, part, { headers, idempotent: true });
      fileStore.move(to + UNFINISHED, to);
    } catch (error) {
      fileStore.delete(to + UNFINISHED);
      throw error;
    }
  },
};
