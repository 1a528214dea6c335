/*
 * Parses a message's content as a poll, counts the votes among the row's reactions and draws head,
 * question, options and footer from that one tally. `PollCard` works out the time, whether voting
 * has ended and the tally, and hands them down, so that its parts agree with each other. A vote
 * leaves through the message's `onVote`; the tally changes only when the row comes back with other
 * reactions.
 */
import { memo, useMemo } from "react";
import { Pressable, StyleSheet, Text, View } from "react-native";
import { t, tn } from "../../foundation/i18n";
import { PollContent } from "../../model/content";
import { pollClosesAt } from "../../model/pollRules";
import { ROW_FOCUS } from "../../platform/RowKeys";
import { maybeEngine } from "../../sync/engineInUse";
import { type PollTally, picksSeveral, quizAnswer, tallyPoll } from "../../sync/polls";
import { triggerHaptic } from "../../ui/haptics";
import { Icon } from "../../ui/Icon";
import { Fonts, Spacing } from "../../ui/theme";
import { useNow } from "../../ui/useNow";
import type { BubbleLook } from "../bubbleLook";
import { isByMouse } from "../MessageSurface";
import type { MessageBodyProps, MessageBubbleProps } from "../messageProps";
import { LONG_PRESS_MS } from "../rowRules";
import { useCardWidth } from "../useCardWidth";
import { WordsBody } from "../WordsBody";
import { PollOptionRow } from "./PollOptionRow";
import { pollEndText } from "./pollEndText";

/** A question with its options: a touch on one votes for it, and each shows how many did. */
export function PollBody(props: MessageBodyProps) {
  const { content } = props.message.row.message;
  // The same object for as long as the content is the same. The tally and the memoised options
  // both compare `poll`, so parsing at each render would make them work anew every time.
  const poll = useMemo(() => PollContent.safeParse(content).data, [content]);
  return poll ? <PollCard poll={poll} message={props.message} look={props.look} /> : <WordsBody {...props} />;
}

interface PollCardProps {
  poll: PollContent;
  message: MessageBubbleProps;
  look: BubbleLook;
}

function PollCard({ poll, message, look }: PollCardProps) {
  const { row, meId } = message;
  const { reactions } = row;
  const minWidth = useCardWidth();
  // Its value isn't used: the call makes the card render again as time passes, so that the poll
  // closes on screen without new data.
  useNow();
  // By the service's clock, like the votes: with a phone's that is ahead, nobody could vote there. Whoever ended it may
  // have a clock that goes before this one.
  const now = Math.max(maybeEngine()?.serverNow() ?? Date.now(), row.message.editedAt ?? 0);
  const closesAt = pollClosesAt(poll);
  // The end itself already counts as closed. As `now` is never below `editedAt`, an end at the
  // moment of the edit has passed even for a clock that is behind: with both at 1000 and the clock
  // at 990, `now` is 1000 and the poll is closed.
  const isClosed = closesAt !== null && closesAt <= now;
  const isQuiz = quizAnswer(poll) !== null;
  // Nothing here depends on `now`. A new tally at each tick would also render the memoised
  // `Options` again.
  const tally = useMemo(
    () => tallyPoll(reactions, meId, picksSeveral(poll), closesAt),
    [reactions, meId, poll, closesAt],
  );
  return (
    <View style={[styles.card, { minWidth }]}>
      <View style={styles.head}>
        <Icon
          name={isQuiz ? "school" : isClosed ? "lock-closed" : "stats-chart"}
          size={13}
          color={look.meta}
        />
        <Text style={[styles.kicker, { color: look.meta }]}>{kickerOf(poll, isClosed)}</Text>
      </View>
      <Text style={[styles.question, { color: look.text }]}>{poll.question}</Text>
      <Options {...{ poll, tally, isClosed, message, look }} />
      <Footer
        {...{ poll, tally, isClosed, message, look }}
        ending={closesAt === null ? null : pollEndText(closesAt, now)}
      />
    </View>
  );
}

function kickerOf(poll: PollContent, isClosed: boolean): string {
  // Quizzes are sorted out first, so the lines below speak of plain polls only.
  if (quizAnswer(poll) !== null) return isClosed ? t("QUIZ · ENDED") : t("QUIZ · ONE ANSWER");
  if (isClosed) return t("POLL · VOTING ENDED");
  return picksSeveral(poll) ? t("POLL · PICK ANY") : t("POLL · PICK ONE");
}

interface PollPartProps extends PollCardProps {
  tally: PollTally;
  isClosed: boolean;
}

/** They stay as they are while only time passes. */
const Options = memo(function Options({ poll, tally, isClosed, message, look }: PollPartProps) {
  const { id } = message.row.message;
  const answer = quizAnswer(poll);
  // A quiz takes one answer: after it, the options get no `onPress`. In a plain poll this is
  // false, and they can be touched until it ends.
  const hasAnswered = answer !== null && tally.mine.size > 0;
  // A quiz keeps its counts, faces and verdicts off the rows until this person has answered or it
  // has ended. A plain poll shows its votes from the start.
  const isRevealed = answer === null || hasAnswered || isClosed;
  // An option for which nobody voted may have no entry in the map.
  const votersOf = (optionId: string) => tally.voters.get(optionId) ?? [];
  // Bars are measured against the leading option, not against all votes: 4, 2 and 0 votes give
  // shares of 1, 0.5 and 0. The 1 keeps a poll without votes from dividing by zero.
  const most = Math.max(1, ...poll.options.map((option) => votersOf(option.id).length));
  const vote = (optionId: string) => {
    triggerHaptic("selection");
    message.onVote(id, optionId, poll);
  };
  return (
    <View style={styles.options}>
      {poll.options.map((option, place) => {
        // Looked up by id, so two options with the same id show the same votes and are chosen
        // together.
        const voters = votersOf(option.id);
        const isChosen = tally.mine.has(option.id);
        // For the verdict below: if A is right and somebody chose B, A gets "right", B "wrong" and
        // C null. In a quiz that ended without their answer, only A is marked.
        const isRight = option.id === answer;
        return (
          <PollOptionRow
            // biome-ignore lint/suspicious/noArrayIndexKey: they never change places, and two may have the same id
            key={place}
            message={message}
            look={look}
            text={option.text}
            isChosen={isChosen}
            verdict={answer === null || !isRevealed ? null : isRight ? "right" : isChosen ? "wrong" : null}
            picksSeveral={picksSeveral(poll)}
            votes={voters.length}
            share={isRevealed ? voters.length / most : 0}
            showsVotes={isRevealed}
            shownVoters={poll.anonymous ? [] : voters.slice(0, 3)}
            onPress={isClosed || hasAnswered ? undefined : () => vote(option.id)}
          />
        );
      })}
    </View>
  );
});

interface FooterProps extends PollPartProps {
  /** Null for a poll that stays open. */
  ending: string | null;
}

function Footer({ poll, tally, isClosed, ending, message, look }: FooterProps) {
  const { row, onShowVotes, onLongPress } = message;
  const { total } = tally;
  const nobody = isClosed ? t("No votes") : t("No votes yet · be the first");
  const leadsToVotes = total > 0 && !poll.anonymous;
  // Whatever is null or false drops out before joining: an open poll with names, no end and 3
  // votes reads "3 people voted · See votes".
  const parts = [
    total === 0 ? nobody : tn(total, "1 person voted", "{count} people voted"),
    isClosed ? t("Voting ended") : ending,
    poll.anonymous && t("Names hidden"),
    leadsToVotes && t("See votes"),
  ];
  const words = (
    <Text style={[styles.footer, { color: look.meta }]}>{parts.filter(Boolean).join(" · ")}</Text>
  );
  // With no votes or with hidden names there is no list to open, so the words are no button.
  if (!leadsToVotes) return words;
  // A long press by mouse is treated as a slow click and opens the votes too; any other goes to
  // the message's own long press.
  return (
    <Pressable
      {...ROW_FOCUS}
      accessibilityRole="button"
      hitSlop={6}
      delayLongPress={LONG_PRESS_MS}
      onPress={() => onShowVotes(row)}
      onLongPress={(event) => (isByMouse(event) ? onShowVotes(row) : onLongPress(row))}
    >
      {words}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  card: { gap: Spacing.two, paddingTop: 2 },
  head: { alignItems: "center", flexDirection: "row", gap: 6 },
  kicker: { flexShrink: 1, fontFamily: Fonts.semibold, fontSize: 11, letterSpacing: 0.6, lineHeight: 15 },
  question: { fontFamily: Fonts.bold, fontSize: 16, lineHeight: 21 },
  options: { gap: 6 },
  footer: { fontFamily: Fonts.medium, fontSize: 12, lineHeight: 17 },
});
