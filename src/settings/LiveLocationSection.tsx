import { router } from "expo-router";
import { useEffect, useState } from "react";
import { useAuthStore } from "../auth/authStore";
import { useDbQuery } from "../db/liveQuery";
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import { myLiveShares } from "../location/shareQueries";
import { describePermission, getPermissionState, type PermissionState } from "../location/sharing/access";
import { shareTimeLeft, stopSharingIn } from "../location/sharing/liveSharing";
import { appSettings } from "../platform/appSettings";
import { tell } from "../ui/ask";
import { Button } from "../ui/Button";
import { Row } from "../ui/controls/Row";
import { Section } from "../ui/controls/Section";
import { useTheme } from "../ui/theme";
import { toast } from "../ui/toast";
import { useAttempt } from "../ui/useAttempt";
import { useNow } from "../ui/useNow";

/** Every chat that sees where the person is, with the way out. */
export function LiveLocationSection() {
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const now = useNow();
  const shares = useDbQuery(
    (db) =>
      myLiveShares(db, meId, now).map(({ share, title }) => ({
        ...{ id: share.conversationId, title, endsAt: share.expiresAt },
      })),
    [meId, now],
    ["live_shares", "conversations", "conversation_members", "users"],
  );
  return (
    <Section label={t("LIVE LOCATION")}>
      {shares.map(({ id, title, endsAt }) => (
        <ShareRow key={id} {...{ id, meId, title }} timeLeft={shareTimeLeft(endsAt, now)} />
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
  const { danger } = useTheme();
  const { running, attempt } = useAttempt<"stop">();
  const stop = async () => {
    try {
      await stopSharingIn(id, meId);
      toast(t("Stopped sharing your location"));
    } catch (error) {
      void tell(t("Could not stop sharing"), errorMessage(error));
    }
  };
  return (
    <Row
      icon="radio"
      tint="#1FA971"
      label={title}
      description={t("Sharing {value}", { value: timeLeft })}
      onPress={() => router.navigate({ pathname: "/chat/[id]/map", params: { id } })}
      right={
        <Button
          title={t("Stop")}
          variant="secondary"
          labelColor={danger}
          loading={running !== null}
          onPress={() => void attempt("stop", stop)}
        />
      }
    />
  );
}

function AccessRow() {
  const [state, setState] = useState<PermissionState | null>(null);
  useEffect(() => {
    getPermissionState().then(setState, () => {}); // it stays unknown
  }, []);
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
