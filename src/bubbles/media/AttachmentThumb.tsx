import { StyleSheet, View } from "react-native";
import type { StoredAttachment } from "../../db/contentMedia";
import { Picture } from "../../platform/Picture";
import { Icon } from "../../ui/Icon";
import { useTheme } from "../../ui/theme";
import { useThumbSource } from "../useThumbSource";

interface AttachmentThumbProps {
  attachment: StoredAttachment;
  /** The file itself, where it moves. */
  whole?: boolean;
  /** What the picture belongs to, where a file gets another id once it is uploaded. */
  recyclingKey?: string;
}

/** The picture of a photo or video, over all of its parent. Until it is there, a sign says what it waits for. */
export function AttachmentThumb({
  attachment,
  whole,
  recyclingKey = attachment.blobId,
}: AttachmentThumbProps) {
  const theme = useTheme();
  const { source, failed } = useThumbSource(attachment, whole);
  if (source) return <Picture source={source} recyclingKey={recyclingKey} />;
  return (
    <View style={[styles.waiting, { backgroundColor: theme.surface }]}>
      <Icon name={failed ? "image-outline" : "lock-closed"} size={18} color={theme.textTertiary} />
    </View>
  );
}

const styles = StyleSheet.create({
  waiting: { alignItems: "center", height: "100%", justifyContent: "center", width: "100%" },
});
