import type { ReactNode } from "react";
import type { StyleProp, ViewProps, ViewStyle } from "react-native";
import type { User } from "../db/peopleQueries";
import type { MessageRow, Receipt } from "./messageRow";

export interface MessageBubbleProps {
  row: MessageRow;
  isMine: boolean;
  isGroup: boolean;
  sender: User | undefined;
  receipt: Receipt;
  meId: string;
  usersById: ReadonlyMap<string, User>;
  onLongPress: (row: MessageRow) => void;
  onPressReaction: (messageId: string, emoji: string) => void;
  onRetry: (messageId: string) => void;
  onOpenMedia?: (
    attachment: { blobId: string; mime: string; localUri?: string },
    kind: "image" | "video",
  ) => void;
  onPressQuote?: (messageId: string) => void;
  answers?: MessageAnswers;
  /** Jumped to a moment ago. */
  highlighted?: boolean;
  animateIn?: boolean;
  /** What the chat's wallpaper is; absent without one. */
  backdrop?: "dark" | "light";
  selecting?: boolean;
  selected?: boolean;
  onToggleSelect?: (row: MessageRow) => void;
  /** When I came into the chat. */
  joinedAt?: number;
  onDoubleTap?: (row: MessageRow) => void;
  doubleTapEmoji?: string;
  onShowEdits?: (row: MessageRow) => void;
  onSwipeReply?: (row: MessageRow) => void;
}

export interface MessageSurfaceProps {
  message: MessageBubbleProps;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

export interface EntranceProps extends ViewProps {
  /** Bubbles slide in, stickers leap. */
  kind: "slide" | "leap";
}

export interface MessageAnswers {
  onVote: (messageId: string, key: string, isSeveral: boolean) => void;
  onShowVotes: (row: MessageRow) => void;
  onAnswer: (messageId: string, key: string, prefix: string) => void;
  onOpenMeetup: (row: MessageRow) => void;
  onOpenPlan: (planId: string) => void;
}
