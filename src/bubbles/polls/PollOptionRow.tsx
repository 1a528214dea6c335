/*
 * Draws one option of a poll inside an `OptionSurface`. The bar comes first among the children, so
 * the icon, the words, the faces and the count lie over it. The row keeps no record of votes: its
 * props say what was chosen, what is right and what may be shown, and `iconOf` and `spoken` turn
 * them into a picture and a label for screen readers.
 */
import { useDeferredValue } from "react";
import { StyleSheet, Text, View } from "react-native";
import type { User } from "../../db/peopleQueries";
import { t, tn } from "../../foundation/i18n";
import { Avatar } from "../../ui/Avatar";
import type { Color } from "../../ui/colors";
import { Icon, type IconName } from "../../ui/Icon";
import { Fonts, Radius } from "../../ui/theme";
import type { MessageBodyProps } from "../messageProps";
import { OptionSurface } from "./OptionSurface";
import { VoteBar } from "./VoteBar";

interface PollOptionRowProps extends Pick<MessageBodyProps, "message" | "look"> {
  text: string;
  isChosen: boolean;
  /** In a quiz that has shown its answer; null for what was neither right nor chosen. */
  verdict: "right" | "wrong" | null;
  picksSeveral: boolean;
  votes: number;
  /** Of the votes for the option in front. */
  share: number;
  showsVotes: boolean;
  /** Whose faces stand there. */
  shownVoters: string[];
  /** Without it, this person can't vote any more. */
  onPress?: () => void;
}

const RIGHT = "#22C55E";
const WRONG = "#EF4444";
const FACE = 18;
/** From one to the next, which covers a part of it. */
const NEXT_FACE = 12;

export function PollOptionRow(option: PollOptionRowProps) {
  const { message, look, text, isChosen, verdict, votes, share, showsVotes, shownVoters, onPress } = option;
  const { row, isMine, usersById, onLongPress } = message;
  // `iconOf` gets all the props because the icon depends on the verdict, the choice and the kind
  // of poll together.
  const [icon, color] = iconOf(option);
  const fillColor = isMine ? "rgba(255,255,255,0.22)" : "rgba(124,108,255,0.22)";
  // The keys carry the message's id: when the list uses this row for another message, bar and
  // faces mount anew instead of carrying on from the previous poll. The "55" added to the
  // six-digit green is its opacity, about a third.
  return (
    <OptionSurface
      label={spoken(option)}
      isChosen={isChosen}
      onPress={onPress}
      onHold={() => onLongPress(row)}
      style={[styles.row, { backgroundColor: look.card }]}
    >
      <VoteBar key={row.message.id} share={share} color={verdict === "right" ? `${RIGHT}55` : fillColor} />
      <Icon name={icon} size={19} color={color} />
      <Text style={[styles.text, { color: look.text }]}>{text}</Text>
      {shownVoters.length > 0 && (
        <Faces key={`faces ${row.message.id}`} userIds={shownVoters} usersById={usersById} />
      )}
      {showsVotes && <Text style={[styles.votes, { color: look.text }]}>{votes}</Text>}
    </OptionSurface>
  );
}

interface FacesProps {
  userIds: string[];
  usersById: ReadonlyMap<string, User>;
}

/** A moment after the rest: a poll can have thirty, and scrolling would wait for them. */
function Faces({ userIds, usersById }: FacesProps) {
  // False in the first render, then true in a later one of lower priority.
  const isDrawn = useDeferredValue(true, false);
  // The width is set before the faces are drawn, so the words beside them don't move when they
  // come. Three faces take 18 + 2 * 12 = 42 points and start at 0, 12 and 24. The list must not be
  // empty, which the row checks.
  return (
    <View style={[styles.faces, { width: FACE + (userIds.length - 1) * NEXT_FACE }]}>
      {isDrawn &&
        userIds.map((userId, place) => {
          // Somebody who isn't in the map still gets a face, with "?" for a name, so the places
          // stay filled.
          const user = usersById.get(userId);
          return (
            <Avatar
              key={userId}
              id={userId}
              name={user?.displayName ?? "?"}
              avatarBlobId={user?.avatarBlobId}
              size={FACE}
              style={[styles.face, { left: place * NEXT_FACE }]}
            />
          );
        })}
    </View>
  );
}

function iconOf({ verdict, isChosen, picksSeveral, look }: PollOptionRowProps): [IconName, Color] {
  // The verdict goes before the choice: an option that is both right and chosen gets the green
  // check, not the plain one.
  if (verdict === "right") return ["checkmark-circle", RIGHT];
  if (verdict === "wrong") return ["close-circle", WRONG];
  // Square where several may be picked and round where only one may, like checkboxes and radio
  // buttons.
  if (isChosen) return [picksSeveral ? "checkbox" : "checkmark-circle", look.text];
  return [picksSeveral ? "square-outline" : "ellipse-outline", look.text];
}

function spoken({ text, verdict, votes }: PollOptionRowProps): string {
  const answer = verdict && (verdict === "right" ? t("right answer") : t("wrong answer"));
  // Without a verdict that part is null and drops out. A right answer "Paris" with 2 votes becomes
  // "Paris, right answer, 2 votes".
  return [text, answer, tn(votes, "1 vote", "{count} votes")].filter(Boolean).join(", ");
}

const styles = StyleSheet.create({
  row: {
    alignItems: "center",
    borderRadius: Radius.sm,
    flexDirection: "row",
    gap: 8,
    minHeight: 44,
    overflow: "hidden",
    paddingHorizontal: 10,
    paddingVertical: 8,
  },
  text: { flex: 1, fontFamily: Fonts.medium, fontSize: 15, lineHeight: 20, minWidth: 0 },
  faces: { height: FACE },
  face: { position: "absolute" },
  votes: {
    fontFamily: Fonts.semibold,
    fontSize: 13,
    fontVariant: ["tabular-nums"],
    lineHeight: 18,
    minWidth: 10,
    textAlign: "right",
  },
});
