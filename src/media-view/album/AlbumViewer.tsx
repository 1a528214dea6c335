/*
 * Turns the address parameters into an album once, then shows its pages under a header that counts
 * them and offers to share the one in sight. AlbumPages owns the position: the pager reports a
 * turn, and title, share button and page all follow from that one number. The album fixes which
 * pages there are, while itemNow looks up what the message holds for a page.
 */
import { useMemo, useState } from "react";
import { db } from "../../db/connection";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { BehindChatLock } from "../../locks/LockedGate";
import { type Album, itemNow } from "../../media-pipeline/findAlbum";
import { mediaWord } from "../../media-pipeline/viewOnce";
import { sharing } from "../../platform/sharing";
import { tell } from "../../ui/ask";
import { IconButton } from "../../ui/IconButton";
import { Spinner } from "../../ui/Spinner";
import { Notice } from "../Notice";
import { ViewerHeader, WHITE } from "../ViewerHeader";
import { albumFrom, type MediaParams } from "./albumFrom";
import { fileToShare } from "./fileToShare";
import { Pager } from "./Pager";

/** Pages through the photos and videos of one message. */
export function AlbumViewer({ params }: { params: MediaParams }) {
  // As it was when it opened: a message that changes meanwhile must not take the page from under the person's eyes.
  const [album] = useState(() => albumFrom(db, params));
  if (!album) {
    return (
      <>
        <ViewerHeader title={t("Photo")} />
        <Notice icon="alert-circle-outline" text={t("This photo could not be opened.")} />
      </>
    );
  }
  const pages = <AlbumPages album={album} />;
  const { conversationId } = album;
  // A file that no message shows has no conversation, and so no chat lock to stand behind.
  return conversationId ? <BehindChatLock conversationId={conversationId}>{pages}</BehindChatLock> : pages;
}

function AlbumPages({ album }: { album: Album }) {
  const { items, index } = album;
  const [current, setCurrent] = useState(index);
  const item = items[current];
  // Positions count from 0, the title from 1: position 2 among 5 items reads "3 of 5".
  const place = { value: current + 1, count: items.length };
  const title = items.length > 1 ? t("{value} of {count}", place) : mediaWord(item.kind);
  // A new element would make the header options new as well. It reads the item only when pressed,
  // so a photo uploaded meanwhile is shared under its present name.
  const shareButton = useMemo(
    () => <ShareButton read={() => itemNow(db, album, current)} />,
    [album, current],
  );
  return (
    <>
      <ViewerHeader title={title} right={shareButton} />
      <Pager album={album} current={current} onTurn={setCurrent} />
    </>
  );
}

function ShareButton({ read }: { read: () => Album["items"][number] }) {
  const [isSharing, setSharing] = useState(false);
  const share = async () => {
    setSharing(true);
    const item = read();
    try {
      await sharing.file(await fileToShare(item), { mime: item.attachment.mime, title: t("Share") });
    } catch (error) {
      void tell(t("Could not share"), errorMessage(error));
    } finally {
      setSharing(false);
    }
  };
  // The spinner takes the button's place, so a second press can't start another share.
  if (isSharing) return <Spinner color={WHITE} />;
  return (
    <IconButton
      icon="share-outline"
      variant="plain"
      color={WHITE}
      accessibilityLabel={t("Share")}
      onPress={share}
    />
  );
}
