/*
 * Lists the chats the user is sharing a live location with, each with its time left and a stop
 * button. The rows come from a query on the local database, so a stopped share leaves the list
 * through the data and not through state kept here. Below the shares stands a row on location
 * permission; with no shares, a hint on how to start takes its place.
 */
import { router } from "expo-router";
import { useEffect, useState } from "react";
import { StyleSheet, View } from "react-native";
import { useAuthStore } from "../auth/authStore";
import { useDbQuery } from "../db/liveQuery";
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import { myLiveShares } from "../location/shareQueries";
import { describePermission, getPermissionState, type PermissionState } from "../location/sharing/access";
import { shareTimeLeft, stopSharingIn } from "../location/sharing/liveSharing";
import { useHiddenChats } from "../locks/chatLock";
import { appSettings } from "../platform/appSettings";
import { tell } from "../ui/ask";
import { Button } from "../ui/Button";
import { Row } from "../ui/controls/Row";
import { Section } from "../ui/controls/Section";
import { Spacing, useTheme } from "../ui/theme";
import { toast } from "../ui/toast";
import { useAttempt } from "../ui/useAttempt";
import { useNow } from "../ui/useNow";

/** Every chat that sees where the person is, with the way out. */
export function LiveLocationSection() {
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const now = useNow();
  const hiddenChats = useHiddenChats();
  // The query and the time-left text use the same `now`, so which shares are listed and what they
  // say are worked out for one moment. The last argument names the tables that the result depends
  // on.
  const shares = useDbQuery(
    (db) =>
      myLiveShares(db, meId, now).map(({ share, title }) => ({
        ...{ id: share.conversationId, title, endsAt: share.expiresAt },
      })),
    [meId, now],
    ["own_shares", "live_shares", "conversations", "conversation_members", "users"],
  );
  // The title of a chat in `hiddenChats` is replaced here, so its real name does not appear in
  // settings. Its row still opens the map by id.
  return (
    <Section label={t("LIVE LOCATION")}>
      {shares.map(({ id, title, endsAt }) => (
        <ShareRow
          key={id}
          {...{ id, meId }}
          title={hiddenChats.has(id) ? t("Locked chat") : title}
          timeLeft={shareTimeLeft(endsAt, now)}
        />
      ))}
      {shares.length > 0 ? (
        <AccessRow />
      ) : (
        <Row
          icon="location-outline"
          tint="#1FA971"
          label={t("Not sharing with anyone")}
          description={t("Share from a chat: open its map, or tap + and pick Live location.")}
        />
      )}
    </Section>
  );
}

interface ShareRowProps {
  id: string;
  meId: string;
  title: string;
  timeLeft: string;
}

function ShareRow({ id, meId, title, timeLeft }: ShareRowProps) {
  const { danger, surfaceRaised } = useTheme();
  const { running, attempt } = useAttempt<"stop">();
  // Errors are caught here, so `attempt` sees a promise that resolves either way. The toast comes
  // after the await and so appears only if stopping worked.
  const stopShare = async () => {
    try {
      await stopSharingIn(id, meId);
      toast(t("Stopped sharing your location"));
    } catch (error) {
      void tell(t("Could not stop sharing"), errorMessage(error));
    }
  };
  return (
    // Side by side: within the row, screen readers would not find the button.
    <View style={styles.share}>
      <View style={styles.chat}>
        <Row
          icon="radio"
          tint="#1FA971"
          label={title}
          description={t("Sharing {value}", { value: timeLeft })}
          right={false}
          onPress={() => router.navigate({ pathname: "/chat/[id]/map", params: { id } })}
        />
      </View>
      <Button
        title={t("Stop")}
        variant="secondary"
        labelColor={danger}
        loading={running !== null}
        onPress={() => void attempt("stop", stopShare)}
        style={[styles.stop, { backgroundColor: surfaceRaised }]}
      />
    </View>
  );
}

function AccessRow() {
  // Null covers both "not answered yet" and "could not be read"; either way the row keeps saying
  // that it is checking.
  const [state, setState] = useState<PermissionState | null>(null);
  // The empty dependency list reads the permission once per mount.
  useEffect(() => {
    getPermissionState().then(setState, () => {}); // it stays unknown
  }, []);
  // Where `appSettings.open` is null, the row gets no press handler.
  return (
    <Row
      icon="location-outline"
      tint="#8A93AD"
      label={t("Location access")}
      description={state ? describePermission(state) : t("Checking permission…")}
      onPress={appSettings.open ?? undefined}
    />
  );
}

/**
 * The chat part starts from 160 wide and takes the spare room. If the button no longer fits beside
 * it, it wraps below and `flex-end` keeps it at the right.
 */
const styles = StyleSheet.create({
  // Wraps for large letters.
  share: {
    alignItems: "center",
    flexDirection: "row",
    flexWrap: "wrap",
    justifyContent: "flex-end",
    paddingRight: Spacing.three,
  },
  chat: { flexBasis: 160, flexGrow: 1, flexShrink: 1 },
  stop: { marginVertical: Spacing.two },
});
