/*
 * Fills a map card with one person: who they are, how old and how exact their position is, and two
 * ways on from there. One button opens the direct chat with them, the other hands their position
 * to a map. It draws no surface of its own, only the title row and the buttons.
 */
import { StyleSheet, View } from "react-native";
import { t } from "../../foundation/i18n";
import { goToChat } from "../../links/goToChat";
import { openInMaps } from "../../links/openInMaps";
import { startDirect } from "../../people/newChat";
import { statusLine } from "../../people/status";
import { Avatar } from "../../ui/Avatar";
import { Button } from "../../ui/Button";
import { timeAgo } from "../../ui/dates";
import { Spacing } from "../../ui/theme";
import { useAttempt } from "../../ui/useAttempt";
import { useInFront } from "../../ui/useInFront";
import type { FriendOnMap } from "../shareQueries";
import { CardTitle } from "./CardShell";

interface FriendCardProps {
  friend: FriendOnMap;
  meId: string;
  now: number;
  onClose: () => void;
}

export function FriendCard({ friend: { user, location }, meId, now, onClose }: FriendCardProps) {
  const { lat, lng, accuracyM, recordedAt } = location;
  const { running, attempt } = useAttempt<"message">();
  const isInFront = useInFront();
  const updated = t("Updated {value}", { value: timeAgo(recordedAt, now) });
  // Starting the chat takes a while, and the user may have gone elsewhere by then. So the page is
  // checked after the wait, not before, and without a chat id nothing opens.
  const messageFriend = async () => {
    const chatId = await startDirect(user.id, meId, t("Could not open chat"));
    if (chatId && isInFront()) goToChat(chatId);
  };
  // An accuracy of 12.4 is shown as ±12 m. Without one, or with 0, the line tells only the time.
  return (
    <>
      <CardTitle
        picture={
          <Avatar id={user.id} name={user.displayName} avatarBlobId={user.avatarBlobId} size={48} ring />
        }
        title={user.displayName}
        lines={[statusLine(user, now), accuracyM ? `${updated} · ±${Math.round(accuracyM)} m` : updated]}
        onClose={onClose}
      />
      <View style={styles.buttons}>
        <Button
          title={t("Message")}
          icon="chatbubble-outline"
          loading={running !== null}
          onPress={() => void attempt("message", messageFriend)}
          style={styles.button}
        />
        <Button
          title={t("Directions")}
          icon="navigate-outline"
          variant="secondary"
          onPress={() => openInMaps(lat, lng, user.displayName)}
          style={styles.button}
        />
      </View>
    </>
  );
}

/**
 * Both buttons share a row if 130 for each and the gap fit, or else the second wraps below the
 * first.
 */
const styles = StyleSheet.create({
  buttons: { flexDirection: "row", flexWrap: "wrap", gap: Spacing.two },
  button: { flexBasis: 130, flexGrow: 1, paddingHorizontal: Spacing.two },
});
