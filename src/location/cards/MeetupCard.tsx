/*
 * Shows one meetup from the map: its title, time and place, the user's own answer, the people who
 * answered, and the way there. A tap on an answer goes to the sync engine and not into any state
 * here, so the chosen chip changes only when the meetup is passed in with new answers. Positions
 * come from the friends on the map, matched to the answers by user id.
 */
import { StyleSheet, View } from "react-native";
import type { LiveMeetup } from "../../db/meetupQueries";
import type { User } from "../../db/peopleQueries";
import { t } from "../../foundation/i18n";
import { meetupWhen, RSVP_OPTIONS } from "../../foundation/rules/meetupRules";
import { openInMaps } from "../../links/openInMaps";
import { RSVP_PREFIX } from "../../model/answerReactions";
import type { RsvpState } from "../../model/content";
import { rsvpKey } from "../../model/contentRules";
import { getEngine } from "../../sync/engineInUse";
import { Button } from "../../ui/Button";
import { isTappedAgain } from "../../ui/isTappedAgain";
import { PressableScale } from "../../ui/PressableScale";
import { ThemedText } from "../../ui/Text";
import { Radius, Spacing, useTheme } from "../../ui/theme";
import type { FriendOnMap } from "../shareQueries";
import { CardTitle } from "./CardShell";
import { MeetupPerson } from "./MeetupPerson";

interface MeetupCardProps {
  meetup: LiveMeetup;
  meId: string;
  now: number;
  usersById: ReadonlyMap<string, User>;
  friends: FriendOnMap[];
  onClose: () => void;
}

/**
 * A smaller number stands higher in the list. As a record over RsvpState, it fails to compile when
 * a state is added without a place in the order.
 */
const ORDER: Record<RsvpState, number> = { here: 0, omw: 1, going: 2, no: 3 };
const MOST_PEOPLE = 5;

export function MeetupCard({ meetup, meId, now, usersById, friends, onClose }: MeetupCardProps) {
  const theme = useTheme();
  const { message, content, at, answers } = meetup;
  const { title, place, lat, lng } = content;
  // The key joins message and answer, so a tap on a different answer isn't taken for a repeat of
  // the last one.
  const choose = (answer: RsvpState) => {
    if (!isTappedAgain(message.id + answer))
      getEngine().chooseAnswer(message.id, rsvpKey(answer), RSVP_PREFIX);
  };
  // Sorted before the cut to five, so with many answers those who can't come drop out first.
  // Going, here, omw becomes here, omw, going, and equal states keep the order of the entries.
  const people = Object.entries(answers).sort(([, a], [, b]) => ORDER[a] - ORDER[b]);
  // Without a place name, the line under the title holds just the time, with no dot after it.
  return (
    <>
      <CardTitle
        title={title}
        lines={[[meetupWhen(at, now), place].filter(Boolean).join(" · ")]}
        onClose={onClose}
      />
      <View style={styles.chips}>
        {RSVP_OPTIONS.map(({ state, emoji, label }) => {
          // A user who hasn't answered has no entry here, so no chip is chosen.
          const isChosen = answers[meId] === state;
          return (
            <PressableScale
              key={state}
              accessibilityRole="button"
              accessibilityState={{ selected: isChosen }}
              haptic="selection"
              onPress={() => choose(state)}
              style={[
                styles.chip,
                isChosen
                  ? { backgroundColor: theme.accent, borderColor: theme.accent }
                  : { backgroundColor: theme.surface, borderColor: theme.border },
              ]}
            >
              <ThemedText type="small" style={isChosen && { color: theme.onAccent }}>
                {`${emoji} ${label}`}
              </ThemedText>
            </PressableScale>
          );
        })}
      </View>
      {people.length > 0 && (
        <View style={styles.people}>
          {people.slice(0, MOST_PEOPLE).map(([userId, state]) => (
            <MeetupPerson
              key={userId}
              {...{ userId, state, meetup: content }}
              me={userId === meId}
              person={usersById.get(userId)}
              where={friends.find(({ user }) => user.id === userId)?.location}
            />
          ))}
        </View>
      )}
      <Button title={t("Directions")} icon="navigate-outline" onPress={() => openInMaps(lat, lng, title)} />
    </>
  );
}

const styles = StyleSheet.create({
  chips: { flexDirection: "row", flexWrap: "wrap", gap: Spacing.two },
  chip: {
    borderRadius: Radius.pill,
    borderWidth: StyleSheet.hairlineWidth,
    justifyContent: "center",
    minHeight: 36,
    paddingHorizontal: 12,
  },
  people: { gap: Spacing.two },
});
