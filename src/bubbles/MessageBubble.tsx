import { memo, type ReactNode } from "react";
import type { StyleProp, ViewProps, ViewStyle } from "react-native";
import type { User } from "../db/peopleQueries";
import { Bubble } from "./Bubble";
import { MessageFrame } from "./MessageFrame";
import type { MessageRow, Receipt } from "./messageRow";
import { fewEmojiOf } from "./messageText";
import { CallNotice, SystemNotice } from "./NoticeRows";
import { isCallMessage, isSystemMessage } from "./notices";
import { EmojiMessage, StickerMessage, stickerOf } from "./StickerMessage";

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

/**
 * One row of a conversation. It is drawn again only when a prop changes, so pass the same handlers each time; and the
 * list uses it again for other messages, so whatever it remembers has to go with the message's id.
 */
export const MessageBubble = memo(function MessageBubble(message: MessageBubbleProps) {
  const { row } = message;
  if (isSystemMessage(row.message)) return <SystemNotice {...message} />;
  if (isCallMessage(row.message)) return <CallNotice {...message} />;
  const sticker = stickerOf(row.message);
  if (sticker) {
    return (
      <MessageFrame message={message} entrance="leap">
        <StickerMessage message={message} sticker={sticker} />
      </MessageFrame>
    );
  }
  const emoji = row.replyTo ? null : fewEmojiOf(row.message);
  return (
    <MessageFrame message={message} entrance="slide">
      {emoji ? <EmojiMessage message={message} emoji={emoji} /> : <Bubble message={message} />}
    </MessageFrame>
  );
});
