import { useState } from "react";
import { StyleSheet, View } from "react-native";
import { contactContent } from "../bubbles/sharedContact";
import { startCall } from "../calls/callActions";
import { ConversationPicker } from "../chat/actions/ConversationPicker";
import { SendGuardSheet } from "../chat/security/SendGuardSheet";
import { useSendQuestion } from "../chat/security/useSendQuestion";
import { db } from "../db/connection";
import type { User } from "../db/peopleQueries";
import { directChatWith } from "../db/sharedChats";
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import { goToChat } from "../links/goToChat";
import type { CallKind } from "../model/enumerations";
import { startDirect } from "../people/newChat";
import { tell } from "../ui/ask";
import { Button } from "../ui/Button";
import { IconButton } from "../ui/IconButton";
import { whenSheetsSettled } from "../ui/sheets";
import { Spacing } from "../ui/theme";
import { toast } from "../ui/toast";
import { useAttempt } from "../ui/useAttempt";
import { useInFront } from "../ui/useInFront";

interface ReachButtonsProps {
  person: User;
  meId: string;
  usersById: ReadonlyMap<string, User>;
}

/** The ways to somebody, and to make them known to others. */
export function ReachButtons({ person, meId, usersById }: ReachButtonsProps) {
  const [isSharing, setSharing] = useState(false);
  const { attempt } = useAttempt<"chat">();
  const isInFront = useInFront();
  const { heldSend, sendAsked } = useSendQuestion(meId);

  const inChat = (problem: string, go: (chatId: string) => unknown) =>
    attempt("chat", async () => {
      try {
        const known = directChatWith(db, meId, person.id)?.id;
        const id = known ?? (await startDirect(person.id, meId, problem));
        if (id && isInFront()) await go(id);
      } catch (error) {
        void tell(problem, errorMessage(error));
      }
    });
  const openChat = () => inChat(t("Could not open the chat"), goToChat);
  const call = (kind: CallKind) => inChat(t("Could not call"), (id) => startCall(id, kind));
  const shareIn = async (conversationId: string) => {
    setSharing(false);
    await whenSheetsSettled();
    const message = { conversationId, kind: "text", content: contactContent(person) } as const;
    if (await sendAsked(message)) toast(t("Contact sent"), "success");
  };
  return (
    <View style={styles.row}>
      <Button
        icon="chatbubble-ellipses-outline"
        title={t("Message")}
        onPress={() => void openChat()}
        style={styles.message}
      />
      <View style={styles.icons}>
        <IconButton
          icon="call-outline"
          size={50}
          iconSize={22}
          accessibilityLabel={t("Voice call")}
          onPress={() => void call("voice")}
        />
        <IconButton
          icon="videocam-outline"
          size={50}
          iconSize={22}
          accessibilityLabel={t("Video call")}
          onPress={() => void call("video")}
        />
        <IconButton
          icon="share-social-outline"
          size={50}
          iconSize={22}
          accessibilityLabel={t("Share contact")}
          onPress={() => setSharing(true)}
        />
      </View>
      <ConversationPicker
        visible={isSharing}
        title={t("Send {name}’s contact to…", { name: person.displayName })}
        meId={meId}
        usersById={usersById}
        onPick={(conversationId) => isSharing && void shareIn(conversationId)}
        onClose={() => setSharing(false)}
      />
      <SendGuardSheet held={heldSend} />
    </View>
  );
}

const styles = StyleSheet.create({
  row: {
    alignItems: "center",
    flexDirection: "row",
    flexWrap: "wrap", // for large letters
    gap: Spacing.two,
    justifyContent: "center",
  },
  message: { minWidth: 130, paddingHorizontal: Spacing.three },
  icons: { flexDirection: "row", gap: Spacing.two },
});
