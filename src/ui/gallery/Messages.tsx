/*
 * Shows an invented group chat in the app's own message bubbles, with its wallpaper and emoji
 * sheets. The samples further down become messages, receipts and rows once, when the module loads.
 * A sample's place in the list is its message id, and receipts, quotes, the pin and the unread
 * mark find it by that number. The component's own state holds just the open sheet, the selection
 * and the highlight; votes, retries and pressed reactions do nothing.
 */
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import { BubbleStyleContext, useChatBubbleStyle } from "../../bubbles/bubbleStyle";
import { MessageBubble } from "../../bubbles/MessageBubble";
import type { Receipt } from "../../bubbles/messageRow";
import { messageRows } from "../../chat/messages/messageRows";
import { ChatBackground } from "../../chats/ChatBackground";
import { WallpaperSheet } from "../../chats/WallpaperSheet";
import { useChatWallpaper } from "../../chats/wallpapers";
import type { Message, Reaction } from "../../db/messageQueries";
import type { User } from "../../db/peopleQueries";
import { uuidv7 } from "../../model/ids";
import { Button } from "../Button";
import { EmojiPickerSheet } from "../emoji/EmojiPickerSheet";
import { Radius, Spacing, useTheme } from "../theme";
import { Row } from "./Row";

const ME = "mia";
/**
 * Only the id and the name are filled in; the cast hides that the other fields of a `User` are
 * absent.
 */
const PEOPLE = new Map(
  Object.entries({ mia: "Mia Torres", ana: "Ana Ruiz", ben: "Ben Okafor" }).map(([id, displayName]) => [
    id,
    { id, displayName } as User,
  ]),
);
/**
 * One id for the bubble style, the wallpaper behind the messages and the sheet that changes it, so
 * that all three mean the same chat.
 */
const CHAT = "gallery";

/** A group with a message of every look. */
export function Messages() {
  const theme = useTheme();
  // One value for both sheets, so at most one of them is open.
  const [sheet, setSheet] = useState<"wallpaper" | "emoji" | null>(null);
  // Null means that nobody is selecting; a set puts all bubbles into that mode. A long press
  // starts a set with that one message, and the next toggle ends the mode instead of adding to the
  // set.
  const [selection, setSelection] = useState<ReadonlySet<string> | null>(null);
  // The empty text matches no message, since the ids are numbers written as text. Swiping to reply
  // or pressing a quote sets it.
  const [highlightedId, setHighlightedId] = useState("");
  const wallpaper = useChatWallpaper(CHAT);
  // Also serves as `onPick`: the picker does not close itself after a choice, and the chosen emoji
  // is ignored here.
  const close = () => setSheet(null);
  return (
    <BubbleStyleContext value={useChatBubbleStyle(CHAT)}>
      <Row>
        <Button title="Wallpaper" variant="secondary" onPress={() => setSheet("wallpaper")} />
        <Button title="Emoji" variant="secondary" onPress={() => setSheet("emoji")} />
      </Row>
      <WallpaperSheet conversationId={CHAT} visible={sheet === "wallpaper"} onClose={close} />
      <EmojiPickerSheet visible={sheet === "emoji"} selected={["👍🏽"]} onPick={close} onClose={close} />
      <View style={[styles.chat, { backgroundColor: theme.background }]}>
        <ChatBackground wallpaper={wallpaper} />
        {ROWS.map((row) => (
          <MessageBubble
            key={row.message.id}
            row={row}
            isMine={row.message.senderId === ME}
            isGroup
            sender={PEOPLE.get(row.message.senderId)}
            receipt={RECEIPTS.get(row.message.id) ?? "read"}
            meId={ME}
            usersById={PEOPLE}
            backdrop={wallpaper?.tone}
            highlighted={row.message.id === highlightedId}
            selecting={selection !== null}
            selected={selection?.has(row.message.id)}
            onLongPress={({ message }) => setSelection(new Set([message.id]))}
            onToggleSelect={() => setSelection(null)}
            onPressQuote={setHighlightedId}
            onPressReaction={() => {}}
            onRetry={() => {}}
            onShowEdits={() => {}}
            onVote={() => {}}
            onShowVotes={() => {}}
            onAnswer={() => {}}
            onOpenMap={() => {}}
            onOpenMedia={() => {}}
            onSwipeReply={({ message }) => setHighlightedId(message.id)}
            onDoubleTap={() => {}}
            onOpenPlan={undefined}
            doubleTapEmoji="❤️"
          />
        ))}
      </View>
    </BubbleStyleContext>
  );
}

/**
 * A message in short form. `text` ends up inside `content`, while `receipt`, `reactions` and
 * `answers` are kept out of the message and joined to it by position. `answers` is the place of
 * the quoted sample: the 7 in "Deal" points to "Count me in".
 */
interface Sample extends Partial<Message> {
  text?: string;
  receipt?: Receipt;
  reactions?: [emoji: string, ...userIds: string[]][];
  answers?: number;
}

/**
 * The ids become "a" and "b". Votes are reactions that name them, as in "poll:a".
 */
const LAKES = ["The large one", "The one with the boats"].map((text, place) => ({
  id: "ab".charAt(place),
  text,
}));
/**
 * The order matters: a sample added in the middle shifts the ids of those after it, and then
 * `answers`, `pinnedIds` and `firstUnreadId` have to move along. Whatever leaves out `senderId` is
 * from `ME`. The expiring message runs out 50 minutes after the module loads, whatever its sent
 * time says.
 */
const SAMPLES: Sample[] = [
  { kind: "system", content: { type: "system", event: "member.added", actorId: "ana", userId: ME } },
  { senderId: "ana", text: "Hi!" },
  {
    senderId: "ana",
    text: "Who is in for the lake on Saturday? The forecast says 27 degrees and no wind at all.",
  },
  { senderId: "ana", text: "🏊‍♀️", reactions: [["😂", "ben"]] },
  { text: "Me", receipt: "read" },
  {
    text: "I bring the *big* towel and a ||cake|| for @Ana Ruiz",
    reactions: [
      ["❤️", "ana", ME],
      ["🔥", "ben"],
    ],
  },
  { text: "Details: https://lake.example/opening-hours", starredAt: 1, editedAt: 1 },
  {
    senderId: "ben",
    answers: 1,
    text: "Count me in, @Mia Torres",
    content: { mentions: [{ userId: ME, name: "Mia Torres" }] },
  },
  { senderId: "ben", text: "- tent\n- grill\n- cards\n> and no phones\nDeal?" },
  { answers: 7, text: "Deal" },
  { senderId: "ben", text: "אני מביא את הגריל" },
  {
    senderId: "ben",
    text: "👤 Ana Ruiz · @ana",
    content: { contact: { userId: uuidv7(), username: "ana", displayName: "Ana Ruiz" } },
  },
  { text: "Donaudampfschifffahrtselektrizitätenhauptbetriebswerkbauunterbeamtengesellschaft" },
  { text: "```\nconst lake = await find();\n```", receipt: "delivered" },
  { text: "👍👍", receipt: "sent", expiresAt: Date.now() + 3_000_000 },
  { kind: "call", content: { kind: "video", missed: true, startedBy: "ana" } },
  { senderId: "ana", deletedAt: 1, text: "" },
  { senderId: "ana", undecryptable: true, content: { e2ee: 1 } },
  { senderId: "ana", kind: "sticker", content: { pack: "tolvex", sticker: "party", emoji: "🥳" } },
  {
    kind: "poll",
    content: { type: "poll", question: "Which lake?", options: LAKES, multiple: false },
    reactions: [
      ["poll:a", ME, "ana"],
      ["poll:b", "ben"],
    ],
  },
  {
    senderId: "ben",
    kind: "callplan",
    content: { type: "callplan", title: "The list", at: "2027-01-01T19:00", kind: "video", link: "" },
  },
  { kind: "image", content: { caption: "The lake" }, receipt: "pending" },
  { text: "See you there", receipt: "failed", status: "failed" },
];

/**
 * 18:04 in local time. Samples are 40 seconds apart, so number 3 is from 18:06.
 */
const START = new Date(2027, 0, 1, 18, 4).getTime();
/**
 * Samples without a receipt are in here as undefined, which the bubble's `?? "read"` then fills.
 */
const RECEIPTS = new Map(SAMPLES.map(({ receipt }, index) => [String(index), receipt]));
/**
 * The order of the spreads decides: a sample's fields override the defaults above them, but not
 * the `id` below. Its `content` is laid over the text, so a sticker or poll keeps its own fields.
 */
const MESSAGES = SAMPLES.map(
  ({ text, receipt: _, reactions: __, answers: ___, content, ...given }, index) => ({
    kind: "text",
    senderId: ME,
    clientTs: START + index * 40_000,
    serverTs: null,
    status: "sent",
    editedAt: null,
    deletedAt: null,
    expiresAt: null,
    starredAt: null,
    undecryptable: false,
    ...given,
    id: String(index),
    content: { text, ...content },
  }),
) as Message[];

/**
 * Handed over with the newest first. Each reaction is split into one record per person: "❤️" from
 * two and "🔥" from one make three. The pin is on the forecast, and the unread mark is at Ana's
 * deleted message.
 */
const ROWS = messageRows(
  SAMPLES.map(({ reactions = [], answers }, index) => ({
    message: MESSAGES[index],
    reactions: reactions.flatMap(([emoji, ...userIds]) =>
      userIds.map((userId) => ({ emoji, userId }) as Reaction),
    ),
    replyTo: answers === undefined ? null : MESSAGES[answers],
  })).reverse(),
  {
    pinnedIds: new Set(["2"]),
    firstUnreadId: "16",
    welcome: { text: "Be *kind*, bring snacks.", group: "Us" },
    meId: ME,
  },
);

/**
 * The negative margin widens the chat beyond its column on both sides, and the hidden overflow
 * cuts the wallpaper to the round corners.
 */
const styles = StyleSheet.create({
  chat: {
    borderRadius: Radius.lg,
    marginHorizontal: -Spacing.two,
    overflow: "hidden",
    paddingBottom: Spacing.three,
  },
});
