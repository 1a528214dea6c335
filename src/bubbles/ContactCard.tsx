/*
 * Draws a contact that was shared in a message: a head that leads to the person's profile, and a
 * button that opens the direct chat with them. Details come from usersById where the person is
 * known there, else from the message's content. A deleted account keeps its head but loses both
 * ways to it, and one's own contact has no message button. Both pressable parts carry the same
 * long press, which goes back to the row's handler.
 */
import { router } from "expo-router";
import { useState } from "react";
import { StyleSheet, Text, View } from "react-native";
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import { goToChat } from "../links/goToChat";
import { directChatId } from "../people/directChatId";
import { ROW_FOCUS } from "../platform/RowKeys";
import { Avatar } from "../ui/Avatar";
import { Icon } from "../ui/Icon";
import { PressableScale } from "../ui/PressableScale";
import { Fonts, Radius, Spacing } from "../ui/theme";
import { toast } from "../ui/toast";
import { useInFront } from "../ui/useInFront";
import type { MessageBodyProps } from "./messageProps";
import { LONG_PRESS_MS } from "./rowRules";
import { contactOf } from "./sharedContact";

/** Somebody's contact, with the ways to them. What this phone knows of the person is newer than the message. */
export function ContactCard({ message, look }: MessageBodyProps) {
  const { row, meId, usersById, onLongPress } = message;
  // Content that does not read as a contact draws nothing.
  const contact = contactOf(row.message.content);
  if (!contact) return null;
  const { userId } = contact;
  const user = usersById.get(userId);
  // If the message says "Ana" and usersById has "Ana B.", the card shows "Ana B."; without an
  // entry there it stays "Ana". The username below goes by the same order.
  const name = user?.displayName ?? contact.displayName;
  // Somebody who is not in usersById counts as not deleted, so the card stays pressable.
  const isDeleted = user?.deleted ?? false;
  const isMe = userId === meId;
  // A pressable inside the message takes the touch for itself, so the long press of the message
  // has to be given to each of them again.
  const hold = { delayLongPress: LONG_PRESS_MS, onLongPress: () => onLongPress(row) };
  const handle = isMe ? t("You") : `@${user?.username ?? contact.username}`;
  // Built once, because the same picture and words stand either in a plain View or in the
  // pressable head.
  const person = (
    <>
      <Avatar id={userId} name={name} avatarBlobId={user?.avatarBlobId} size={44} />
      <View style={styles.words}>
        <Text numberOfLines={1} style={[styles.name, { color: look.text }]}>
          {name}
        </Text>
        <Text numberOfLines={1} style={[styles.detail, { color: look.meta }]}>
          {isDeleted ? t("This account was deleted") : handle}
        </Text>
      </View>
    </>
  );
  return (
    <View style={styles.card}>
      {isDeleted ? (
        <View style={styles.head}>{person}</View>
      ) : (
        <PressableScale
          {...ROW_FOCUS}
          {...hold}
          accessibilityRole="button"
          accessibilityLabel={t("{name}’s profile", { name })}
          onPress={() => router.navigate(`/user/${userId}`)}
          scaleTo={0.98}
          style={styles.head}
        >
          {person}
          <Icon name="chevron-forward" size={16} color={look.meta} />
        </PressableScale>
      )}
      {!isDeleted && !isMe && <MessageButton key={row.message.id} {...{ userId, meId, name, look, hold }} />}
    </View>
  );
}

interface MessageButtonProps extends Pick<MessageBodyProps, "look"> {
  userId: string;
  meId: string;
  name: string;
  /**
   * The same long press as on the head, so holding the button acts like holding the card.
   */
  hold: { delayLongPress: number; onLongPress: () => void };
}

function MessageButton({ userId, meId, name, look, hold }: MessageButtonProps) {
  // ContactCard keys this button by the message's id, so a view that the list uses again for
  // another message does not start out busy.
  const [isBusy, setBusy] = useState(false);
  const isInFront = useInFront();
  const openChat = async () => {
    // Turns the button off while the chat is looked up, so a second tap does not start a second
    // lookup.
    setBusy(true);
    try {
      const chatId = await directChatId(userId, meId);
      // Asked after the wait, not before it: whoever has gone to another screen meanwhile is not
      // pulled into the chat.
      if (isInFront()) goToChat(chatId);
    } catch (error) {
      toast(errorMessage(error), "error");
    } finally {
      // Runs after a failure too, and when the chat was not opened, so the button can be pressed
      // again.
      setBusy(false);
    }
  };
  return (
    <PressableScale
      {...ROW_FOCUS}
      {...hold}
      accessibilityRole="button"
      accessibilityLabel={t("Message {name}", { name })}
      disabled={isBusy}
      onPress={() => void openChat()}
      style={[styles.button, { backgroundColor: look.card }]}
    >
      <Icon name="chatbubble-ellipses-outline" size={16} color={look.text} />
      <Text style={[styles.label, { color: look.text }]}>{t("Message")}</Text>
    </PressableScale>
  );
}

const styles = StyleSheet.create({
  card: { gap: Spacing.two, minWidth: 200 },
  head: { alignItems: "center", flexDirection: "row", gap: 10, minHeight: 44 },
  words: { flex: 1, minWidth: 0 },
  name: { fontFamily: Fonts.bold, fontSize: 16, lineHeight: 21 },
  detail: { fontFamily: Fonts.medium, fontSize: 13, lineHeight: 17 },
  button: {
    alignItems: "center",
    borderRadius: Radius.md,
    flexDirection: "row",
    gap: Spacing.two,
    justifyContent: "center",
    minHeight: 44,
    paddingHorizontal: Spacing.three,
  },
  label: { fontFamily: Fonts.semibold, fontSize: 15 },
});
