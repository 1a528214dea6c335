/*
 * Draws one row for somebody who answered a meetup: picture, name and how far along they are. The
 * distance is measured only if their position is known, and stateText uses it just for those on
 * the way.
 */
import { StyleSheet, View } from "react-native";
import { useAuthStore } from "../../auth/authStore";
import type { User } from "../../db/peopleQueries";
import { t } from "../../foundation/i18n";
import {
  ARRIVAL_RADIUS_M,
  distanceMeters,
  etaMinutes,
  formatDistance,
} from "../../foundation/rules/meetupRules";
import type { RsvpState } from "../../model/content";
import { Avatar } from "../../ui/Avatar";
import { ThemedText } from "../../ui/Text";
import type { Place } from "../map/mapGeometry";

interface MeetupPersonProps {
  userId: string;
  state: RsvpState;
  person: User | undefined;
  me: boolean;
  /** Their last position, if they share it. */
  where: Place | undefined;
  meetup: Place;
}

export function MeetupPerson({ userId, state, person, me, where, meetup }: MeetupPersonProps) {
  const own = useAuthStore((auth) => auth.me);
  // The user's own row is filled from the signed-in account, the others from the person passed in.
  // If that is missing, the row still stands, with a question mark or a plain word for the name.
  const shown = me ? own : person;
  return (
    <View style={styles.row}>
      <Avatar
        id={userId}
        name={shown?.displayName ?? (me ? t("You") : "?")}
        avatarBlobId={shown?.avatarBlobId}
        size={26}
      />
      <ThemedText type="small" numberOfLines={1} style={styles.name}>
        {me ? t("You") : (person?.displayName ?? t("Someone"))}
      </ThemedText>
      <ThemedText type="small" secondary>
        {stateText(state, where && distanceMeters(where, meetup))}
      </ThemedText>
    </View>
  );
}

function stateText(state: RsvpState, distance: number | undefined): string {
  if (state === "here") return t("📍 Here");
  if (state === "going") return t("👍 Going");
  if (state === "no") return t("🙅 Can't");
  // Somebody within the arrival radius stays on the way until their answer says here, but gets no
  // distance or minutes any more. An unknown position ends in the same words.
  if (distance === undefined || distance <= ARRIVAL_RADIUS_M) return t("🏃 On the way");
  return t("🏃 {distance} · ~{minutes} min", {
    distance: formatDistance(distance),
    minutes: etaMinutes(distance),
  });
}

const styles = StyleSheet.create({
  row: { alignItems: "center", flexDirection: "row", gap: 10 },
  name: { flex: 1, minWidth: 0 },
});
