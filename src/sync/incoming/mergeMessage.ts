import type { OpenedContent } from "../../crypto/opening";
import { isClearedViewOnce } from "../../media-pipeline/viewOnce";
import type { OpaqueContent } from "../../model/content";
import { isJsonObject } from "../../model/json";
import { isEncryptedContent, isWipedContent } from "../../model/keys";
import type { MessageView } from "../../model/views";
import { msOr, msOrNull } from "../times";
import { sameContent } from "./editHistory";

/** A message as this phone has it. */
export interface MessageCopy {
  content: OpaqueContent;
  /** When the service took it. */
  serverTs: number | null;
  editedAt: number | null;
  deletedAt: number | null;
  encrypted: boolean;
  undecryptable: boolean;
  hiddenLocally: boolean;
}

type ServerCopy = Pick<MessageView, "content" | "createdAt" | "editedAt" | "deletedAt" | "expiresAt">;

/**
 * What becomes of a message when the service's copy of it arrives. Unless that one is deleted, nothing is lost that
 * this phone already had. But what its writer may have corrected must not stay: a newer copy takes the message's place
 * also while it can't be opened, as an edit does, and the words from before go into the history.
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
    serverTs: msOr(server.createdAt, now),
    editedAt: server.editedAt ? msOr(server.editedAt, now) : null,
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
    (isReadable(stored) && (isWiped || (opened.undecryptable && !isNewer(arrived, stored)))) ||
    // The service must not be able to slip a text of its own under a sealed message.
    (stored.encrypted && !opened.encrypted && !isWiped) ||
    isClearedViewOnce(stored.content) ||
    hasOwnEdit;
  if (!keepsContent) {
    return { ...arrived, content: withLocalFiles(opened.content, stored.content), hiddenLocally };
  }
  // An envelope that is still closed, or holds another text, says nothing of the one that stands there.
  const isSealedText = opened.encrypted && sameContent(opened.content, stored.content);
  const encrypted = stored.encrypted || isSealedText;
  // With the time of its last edit: the copy that brings the newer text is still to come.
  return { ...stored, encrypted, serverTs: arrived.serverTs };
}

/** The envelope was opened before: its signature takes a phone too long to check it at every connect. */
export function wasOpened(server: ServerCopy, stored: MessageCopy): boolean {
  return (
    stored.encrypted &&
    isReadable(stored) &&
    isEncryptedContent(server.content) &&
    stored.serverTs === msOrNull(server.createdAt) &&
    stored.editedAt === msOrNull(server.editedAt)
  );
}

/** The service had lost it: it was sealed once more, and may say something else. */
export function isSentAnew(arrived: MessageCopy, stored: MessageCopy): boolean {
  return stored.serverTs !== null && stored.serverTs !== arrived.serverTs;
}

function isNewer(arrived: MessageCopy, stored: MessageCopy): boolean {
  return isSentAnew(arrived, stored) || (arrived.editedAt ?? 0) > (stored.editedAt ?? 0);
}

export function isReadable({ content, undecryptable }: MessageCopy): boolean {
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
