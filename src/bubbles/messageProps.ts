import type { ReactNode } from "react";
import type { StyleProp, ViewProps, ViewStyle } from "react-native";
import type { StoredAttachment } from "../db/contentMedia";
import type { User } from "../db/peopleQueries";
import type { PollContent, RsvpState } from "../model/content";
import type { BubbleLook } from "./bubbleLook";
import type { MessageRow, Receipt } from "./messageRow";

/** What a touch on a message does. Whoever draws messages gives them all. */
export interface MessageHandlers {
  onLongPress: (row: MessageRow) => void;
  onToggleSelect: (row: MessageRow) => void;
  onPressReaction: (messageId: string, emoji: string) => void;
  onRetry: (messageId: string) => void;
  onPressQuote: (messageId: string) => void;
  /** With its place among the message's files. */
  onOpenMedia: (
    attachment: StoredAttachment,
    kind: "image" | "video",
    messageId: string,
    place: number,
  ) => void;
  onShowEdits: (row: MessageRow) => void;
  onVote: (messageId: string, optionId: string, poll: PollContent) => void;
  onShowVotes: (row: MessageRow) => void;
  onAnswer: (messageId: string, answer: RsvpState) => void;
  /** Shows it on the chat's map. */
  onOpenMap: (row: MessageRow) => void;
  /** Undefined while there is no page to lead to. */
  onOpenPlan: ((planId: string) => void) | undefined;
}

export interface MessageBubbleProps extends MessageHandlers {
  row: MessageRow;
  isMine: boolean;
  isGroup: boolean;
  sender: User | undefined;
  receipt: Receipt;
  meId: string;
  usersById: ReadonlyMap<string, User>;
  /** Jumped to a moment ago. */
  highlighted?: boolean;
  animateIn?: boolean;
  /** What the chat's wallpaper is; absent without one. */
  backdrop?: "dark" | "light";
  selecting?: boolean;
  selected?: boolean;
  /** When I came into the chat. */
  joinedAt?: number;
  doubleTapEmoji?: string;
  /** Absent, like the next, where the chat takes nothing from me. */
  onDoubleTap?: (row: MessageRow) => void;
  onSwipeReply?: (row: MessageRow) => void;
}

export interface MessageBodyProps {
  message: MessageBubbleProps;
  look: BubbleLook;
  /** Goes on in the last line of a text. */
  end: ReactNode;
}

export interface MessageSurfaceProps {
  message: MessageBubbleProps;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

export interface EntranceProps extends ViewProps {
  /** Bubbles slide in, stickers leap, and what was found fades in. */
  kind: "slide" | "leap" | "fade";
}
