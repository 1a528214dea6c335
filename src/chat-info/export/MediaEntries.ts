import { attachmentsOf, type StoredAttachment } from "../../db/contentMedia";
import type { Message } from "../../db/messageQueries";
import { openSealed, sealedMain } from "../../media-pipeline/sealedMedia";
import { liveLocalUri } from "../../media-pipeline/staging";
import { downloadFile } from "../../media-pipeline/transfer";
import type { FilePlace, FileReading } from "../../platform/fileContracts";
import { fileStore } from "../../platform/fileStore";
import type { ExportedMedia } from "./chatText";
import { exportFileName } from "./exportNames";
import { checksumOf, type ZipWriter } from "./ZipWriter";

const EXPORT_MEDIA_BUDGET_BYTES = 150 * 1024 * 1024;

/** The files of a chat in its archive. One that can't be had is left out, and the chat's text says where. */
export class MediaEntries {
  private count = 0;
  private bytes = 0;

  constructor(
    private readonly zip: ZipWriter,
    /** For what is of use only until it is in the archive. */
    private readonly spare: FilePlace,
    /** Throws once nobody wants the archive any more. */
    private readonly giveTurn: () => Promise<void> | undefined,
  ) {}

  async add({ kind, content }: Message): Promise<ExportedMedia> {
    const media: ExportedMedia = { names: [], left: false };
    for (const attachment of attachmentsOf(content)) {
      await this.giveTurn();
      const name = await this.addFile(kind, attachment);
      if (name) media.names.push(name);
      else media.left = true;
    }
    return media;
  }

  private async addFile(kind: string, attachment: StoredAttachment): Promise<string | null> {
    if (!this.hasRoomFor(attachment.size)) return null;
    const file = await this.fileOf(attachment).catch(() => null);
    if (!file) return null;
    try {
      if (!this.hasRoomFor(file.size)) return null;
      // Read to its end once before: a file that fails later would leave half of itself in the archive.
      const checksum = await checksumOf(file, this.giveTurn).catch(() => null);
      if (checksum === null) return null;
      const name = exportFileName(kind, attachment, ++this.count);
      this.bytes += file.size;
      await this.zip.addStored(name, file, checksum);
      return name;
    } finally {
      file.close();
      fileStore.delete(this.spare);
    }
  }

  private async fileOf(attachment: StoredAttachment): Promise<FileReading> {
    return fileStore.read(await this.placeOf(attachment));
  }

  private async placeOf(attachment: StoredAttachment): Promise<FilePlace> {
    const local = liveLocalUri(attachment.localUri);
    if (local) return local;
    const sealed = sealedMain(attachment);
    if (sealed) return openSealed(sealed);
    await downloadFile(attachment.blobId, this.spare);
    return this.spare;
  }

  private hasRoomFor(bytes = 0): boolean {
    return !this.zip.isFull && this.bytes + bytes <= EXPORT_MEDIA_BUDGET_BYTES;
  }
}
