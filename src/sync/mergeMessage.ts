import type { OpenedContent } from "../crypto/opening";
import { isClearedViewOnce } from "../media-pipeline/viewOnce";
import type { OpaqueContent } from "../model/content";
import { isJsonObject } from "../model/json";
import { isEncryptedContent, isWipedContent } from "../model/keys";
import type { MessageView } from "../model/views";
import { msOr, msOrNull } from "./times";

/** A message as this phone has it. */
export interface MessageCopy {
  content: OpaqueContent;
  editedAt: number | null;
  deletedAt: number | null;
  encrypted: boolean;
  undecryptable: boolean;
  hiddenLocally: boolean;
}

type ServerCopy = Pick<MessageView, "content" | "editedAt" | "deletedAt" | "expiresAt">;

/**
 * What becomes of a message when the service's copy of it arrives. Unless that one is deleted, nothing is lost that
 * this phone already had.
 */
export function mergeMessage(
  server: ServerCopy,
  opened: OpenedContent,
  stored: MessageCopy | undefined,
  hasOwnEdit: boolean,
  now: number,
): MessageCopy {
  const isWiped = isWipedContent(server.content);
  const arrived: MessageCopy = {
    ...opened,
    editedAt: msOrNull(server.editedAt),
    deletedAt: server.deletedAt ? msOr(server.deletedAt, now) : null,
    // Nobody is told that a disappearing message was deleted, and a wiped one has nothing to show.
    hiddenLocally: isWiped || Boolean(server.deletedAt && server.expiresAt),
  };
  if (!stored) return arrived;
  const hiddenLocally = stored.hiddenLocally || arrived.hiddenLocally;
  if (server.deletedAt) return { ...arrived, hiddenLocally };
  if (stored.deletedAt !== null) {
    return { ...arrived, content: {}, deletedAt: stored.deletedAt, undecryptable: false, hiddenLocally };
  }

  const keepsContent =
    ((isWiped || opened.undecryptable) && isReadable(stored)) ||
    // The service must not be able to slip a text of its own under a sealed message.
    (stored.encrypted && !opened.encrypted && !isWiped) ||
    isClearedViewOnce(stored.content) ||
    hasOwnEdit;
  if (!keepsContent) {
    return { ...arrived, content: withLocalFiles(opened.content, stored.content), hiddenLocally };
  }
  // With the time of its last edit: the copy that brings the newer text is still to come.
  // An envelope still closed says nothing of the text that stands there, and is to be opened when it comes again.
  return { ...stored, encrypted: stored.encrypted || (opened.encrypted && !opened.undecryptable) };
}

/** The envelope was opened before: its signature takes a phone too long to check it at every connect. */
export function wasOpened(server: ServerCopy, stored: MessageCopy): boolean {
  return (
    stored.encrypted &&
    isReadable(stored) &&
    isEncryptedContent(server.content) &&
    stored.editedAt === msOrNull(server.editedAt)
  );
}

function isReadable({ content, undecryptable }: MessageCopy): boolean {
  return !undecryptable && !isWipedContent(content) && Object.keys(content).length > 0;
}

/** Where the files of a message lie that was sent from this phone. */
function withLocalFiles(content: OpaqueContent, stored: OpaqueContent): OpaqueContent {
  if (!Array.isArray(content.attachments) || !Array.isArray(stored.attachments)) return content;
  const local = new Map(
    stored.attachments.filter(isJsonObject).map(({ blobId, localUri, localThumbUri }) => {
      return [
        blobId,
        {
          ...(localUri !== undefined && { localUri }),
          ...(localThumbUri !== undefined && { localThumbUri }),
        },
      ];
    }),
  );
  const attachments = content.attachments.map((file) => ({ ...file, ...local.get(file.blobId) }));
  return { ...content, attachments };
}
