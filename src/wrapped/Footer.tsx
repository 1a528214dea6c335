/*
 * Shows the buttons at the end of the story: one that shares a summary in the chat, and one that
 * leaves. Sharing is offered only if the year has enough messages and the person may post there.
 * The sending itself is up to useSharing, and a send that it holds back is handed to the sheet
 * below the buttons.
 */
import { StyleSheet, View } from "react-native";
import { SendGuardSheet } from "../chat/security/SendGuardSheet";
import type { ChatFacts } from "../chats/chatFacts";
import { db } from "../db/connection";
import { t } from "../foundation/i18n";
import { allows } from "../model/conversations";
import { firstNameOf } from "../people/names";
import { Button } from "../ui/Button";
import { useBottomSpace } from "../ui/layout";
import { Spacing } from "../ui/theme";
import { MIN_MESSAGES } from "./slideKeys";
import { summaryOf } from "./summary";
import { useSharing } from "./useSharing";
import { WHITE } from "./words";
import { useWrappedYear } from "./wrappedYear";

interface FooterProps {
  conversationId: string;
  meId: string;
  facts: ChatFacts;
  onLeave: () => void;
}

/** What can be done at the end. */
export function Footer({ conversationId, meId, facts, onLeave }: FooterProps) {
  const { year, stats, title } = useWrappedYear();
  const { share, heldSend } = useSharing(conversationId, meId, onLeave);
  const paddingBottom = useBottomSpace(Spacing.three);
  // The summary is made when the button is pressed, and first names are looked up in the database
  // only then.
  const shareYear = () =>
    void share(summaryOf(stats, { title, year, firstNameOf: (userId) => firstNameOf(db, userId) }));
  // Leaving is possible in either case, also where there is nothing to share.
  return (
    <View style={[styles.footer, { paddingBottom }]}>
      {stats.total >= MIN_MESSAGES && mayPost(facts) && (
        <Button
          title={t("Share in the chat")}
          icon="share-social"
          variant="secondary"
          size="lg"
          onPress={shareYear}
        />
      )}
      <Button title={t("Done")} variant="ghost" labelColor={WHITE} onPress={onLeave} />
      <SendGuardSheet held={heldSend} />
    </View>
  );
}

function mayPost({ conversation, isReadOnly, rights }: ChatFacts): boolean {
  // A conversation that isn't there permits nothing. This has to be checked first, since its
  // posting rule is read last.
  return conversation !== undefined && !isReadOnly && allows(conversation.postMessages, rights.role);
}

/**
 * On a wide window the buttons stop growing at 440 and stay in the middle.
 */
const styles = StyleSheet.create({
  footer: {
    alignSelf: "center",
    gap: Spacing.two,
    maxWidth: 440,
    paddingHorizontal: Spacing.four,
    width: "100%",
  },
});
