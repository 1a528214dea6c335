/*
 * Shows a poll's options, with the voters listed under each. The `votesRow` panel state opens the
 * sheet and supplies the poll, while the votes are read live from the reactions stored for that
 * message. They are tallied, flattened into one list of headings and people, and drawn line by
 * line.
 */
import { FlatList, StyleSheet, View } from "react-native";
import { useDbQuery } from "../../db/liveQuery";
import { listReactions } from "../../db/messageQueries";
import { t, tn } from "../../foundation/i18n";
import { PollContent, type PollOption } from "../../model/content";
import { pollClosesAt } from "../../model/pollRules";
import { picksSeveral, tallyPoll } from "../../sync/polls";
import { Avatar } from "../../ui/Avatar";
import { BottomSheet, SheetScroll } from "../../ui/Sheet";
import { ThemedText } from "../../ui/Text";
import { Spacing } from "../../ui/theme";
import { useLastGiven } from "../../ui/useLastGiven";
import { useChatControls, useChatFacts, usePanel } from "../chatControls";

/** Who voted for what in a poll. */
export function VotesSheet() {
  const { panels } = useChatControls();
  const votesRow = usePanel((state) => state.votesRow);
  // Keeps the last message given, so the content doesn't vanish at the moment `votesRow` turns
  // null.
  const message = useLastGiven(votesRow)?.message;
  // Content that is no valid poll gives undefined instead of throwing, and the sheet then stays
  // hidden.
  const poll = PollContent.safeParse(message?.content).data;
  return (
    <BottomSheet
      ownScroll
      visible={votesRow !== null && poll !== undefined}
      title={poll?.question}
      onClose={() => panels.setState({ votesRow: null })}
    >
      {message && poll && <Votes messageId={message.id} poll={poll} />}
    </BottomSheet>
  );
}

/**
 * One flat type for the three kinds of line, since the list takes a single array: an option's
 * heading, a voter, or the note that an option has no votes.
 */
type Line = { option: PollOption; votes: number } | { userId: string } | "nobody";

/** Exists while the sheet can be seen, and follows the votes that come in. */
function Votes({ messageId, poll }: { messageId: string; poll: PollContent }) {
  const { meId } = useChatControls();
  const reactions = useDbQuery((db) => listReactions(db, messageId), [messageId], ["reactions"]);
  // The tally needs the poll's own rules, whether several picks count and when it closes, so the
  // raw reactions are not counted here.
  const { voters } = tallyPoll(reactions, meId, picksSeveral(poll), pollClosesAt(poll));
  // With two votes for the first option and none for the second, this gives five lines: heading
  // (2), voter, voter, heading (0), "nobody".
  const lines = poll.options.flatMap((option): Line[] => {
    const userIds = voters.get(option.id) ?? [];
    const people = userIds.map((userId) => ({ userId }));
    return [{ option, votes: userIds.length }, ...(people.length > 0 ? people : (["nobody"] as const))];
  });
  // Lines are keyed by position because nothing in them is unique: "nobody" can occur under
  // several options, and so can a person where several picks are allowed.
  return (
    <SheetScroll>
      <FlatList
        data={lines}
        keyExtractor={(_, place) => String(place)}
        renderItem={({ item }) => <VotesLine line={item} />}
        style={styles.list}
      />
    </SheetScroll>
  );
}

/**
 * The string has to be dealt with first, as `in` throws on a string. After both checks only a
 * heading is left.
 */
function VotesLine({ line }: { line: Line }) {
  if (line === "nobody") {
    return (
      <ThemedText type="small" secondary style={styles.nobody}>
        {t("No votes")}
      </ThemedText>
    );
  }
  if ("userId" in line) return <Voter userId={line.userId} />;
  return (
    <View accessible accessibilityRole="header" style={styles.option}>
      <ThemedText type="bodyStrong" style={styles.words}>
        {line.option.text}
      </ThemedText>
      <ThemedText type="small" secondary>
        {tn(line.votes, "1 vote", "{count} votes")}
      </ThemedText>
    </View>
  );
}

function Voter({ userId }: { userId: string }) {
  const { meId } = useChatControls();
  // Can be undefined for a voter not among the known users. The vote still shows, as "Someone"
  // with a "?" for the avatar.
  const user = useChatFacts().usersById.get(userId);
  return (
    <View style={styles.voter}>
      <Avatar id={userId} name={user?.displayName ?? "?"} size={28} avatarBlobId={user?.avatarBlobId} />
      <ThemedText numberOfLines={1} style={styles.words}>
        {userId === meId ? t("You") : (user?.displayName ?? t("Someone"))}
      </ThemedText>
    </View>
  );
}

const styles = StyleSheet.create({
  list: { maxHeight: 460 },
  option: {
    alignItems: "baseline",
    flexDirection: "row",
    gap: Spacing.three,
    paddingHorizontal: Spacing.four,
    paddingTop: Spacing.three,
    paddingBottom: Spacing.one,
  },
  words: { flex: 1 },
  voter: {
    alignItems: "center",
    flexDirection: "row",
    gap: 12,
    paddingHorizontal: Spacing.four,
    paddingVertical: 6,
  },
  nobody: { paddingHorizontal: Spacing.four, paddingVertical: 6 },
});
