import type { StoredAttachment } from "../../db/contentMedia";
import { Picture } from "../../platform/Picture";
import { Spinner } from "../../ui/Spinner";
import { useTheme } from "../../ui/theme";
import { useThumbSource } from "../useThumbSource";

interface PhotoStickerProps {
  attachment: StoredAttachment;
  /** What the picture belongs to: its file gets another id once it is uploaded. */
  recyclingKey: string;
}

/** Somebody's own sticker, whole and moving, over all of its parent. */
export function PhotoSticker({ attachment, recyclingKey }: PhotoStickerProps) {
  const theme = useTheme();
  const { source } = useThumbSource(attachment, true);
  if (!source) return <Spinner color={theme.textTertiary} />;
  return <Picture source={source} recyclingKey={recyclingKey} fit="contain" />;
}
