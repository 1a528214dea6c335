import { memo } from "react";
import { Bubble } from "./Bubble";
import { MessageFrame } from "./MessageFrame";
import { RoundVideoMessage, roundVideoOf } from "./media/RoundVideoMessage";
import type { MessageBubbleProps } from "./messageProps";
import { CallNotice, SystemNotice } from "./NoticeRows";
import { isCallMessage, isSystemMessage } from "./notices";
import { isSticker, StickerMessage } from "./stickers/StickerMessage";

/**
 * One row of a conversation. It is drawn again only when a prop changes, so pass the same handlers each time; and the
 * list uses it again for other messages, so whatever it remembers has to go with the message's id.
 */
export const MessageBubble = memo(function MessageBubble(message: MessageBubbleProps) {
  const { row } = message;
  if (isSystemMessage(row.message)) return <SystemNotice {...message} />;
  if (isCallMessage(row.message)) return <CallNotice {...message} />;
  if (isSticker(row.message)) {
    return (
      <MessageFrame message={message} entrance="leap">
        <StickerMessage message={message} />
      </MessageFrame>
    );
  }
  const video = roundVideoOf(row.message);
  if (video) {
    return (
      <MessageFrame message={message} entrance="leap">
        <RoundVideoMessage message={message} video={video} />
      </MessageFrame>
    );
  }
  return (
    <MessageFrame message={message} entrance="slide">
      <Bubble message={message} />
    </MessageFrame>
  );
});
