import { StyleSheet, View } from "react-native";
import { api } from "../../foundation/endpoints";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { goToChat } from "../../links/goToChat";
import { openInMaps } from "../../links/openInMaps";
import { statusLine } from "../../people/status";
import { storeChat } from "../../sync/storeChat";
import { Avatar } from "../../ui/Avatar";
import { tell } from "../../ui/ask";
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
  const message = async () => {
    try {
      const chat = await api.conversations.createDirect(user.id);
      storeChat(chat, meId);
      if (isInFront()) goToChat(chat.id);
    } catch (error) {
      void tell(t("Could not open chat"), errorMessage(error));
    }
  };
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
          onPress={() => void attempt("message", message)}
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

const styles = StyleSheet.create({
  buttons: { flexDirection: "row", flexWrap: "wrap", gap: Spacing.two },
  button: { flexBasis: 130, flexGrow: 1, paddingHorizontal: Spacing.two },
});
