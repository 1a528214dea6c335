/*
 * Stands in for the body of a message that cannot be read, and explains why by comparing its time
 * with the moment the reader joined and with the session's `replacedOthersAt`. The view is one
 * accessible element labelled with the title.
 */
import { StyleSheet, Text, View } from "react-native";
import { e2eeSession } from "../crypto/session";
import { t } from "../foundation/i18n";
import { Icon } from "../ui/Icon";
import { Fonts } from "../ui/theme";
import type { MessageBodyProps } from "./messageProps";
import { useTextStyle } from "./useTextStyle";

/** For a message whose key has not come, or never will. */
export function SealedNotice({ message: { row, joinedAt }, look }: MessageBodyProps) {
  const at = row.message.serverTs ?? row.message.clientTs;
  // The moment of joining itself is not before it: with `joinedAt` 1000, 999 counts as before and
  // 1000 as waiting. An unknown `joinedAt` counts as waiting too.
  const beforeJoin = joinedAt !== undefined && at < joinedAt;
  const title = beforeJoin ? t("Sent before you joined") : t("Waiting for this message");
  // Without a session or such a moment the limit is 0. A message older than the limit gets no
  // hint, so no hope is raised that it will open.
  const mayOpen = at >= (e2eeSession()?.replacedOthersAt ?? 0);
  const hint = beforeJoin
    ? t("Encrypted messages only open for people who were in the chat.")
    : mayOpen && t("It opens once the sender's phone is online.");
  const titleStyle = useTextStyle(look.text);
  return (
    <View accessible accessibilityLabel={title} style={styles.notice}>
      <Icon name="lock-closed" size={14} color={look.meta} style={styles.lock} />
      <View style={styles.words}>
        <Text style={[titleStyle, styles.title]}>{title}</Text>
        {hint && <Text style={[styles.hint, { color: look.meta }]}>{hint}</Text>}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  notice: { flexDirection: "row", gap: 8, maxWidth: 260 },
  lock: { marginTop: 4 },
  words: { flexShrink: 1 },
  title: { fontStyle: "italic" },
  hint: { fontFamily: Fonts.regular, fontSize: 12, lineHeight: 16 },
});
