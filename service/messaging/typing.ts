/*
 * Passes on that a member is typing, or has stopped, to the other current members, after checking
 * membership and that the chat is reachable. It writes nothing itself, and the sender gets no
 * echo.
 */
import { currentMemberIds, memberIn } from "../chats/membership";
import { on } from "../frameHandler";
import { refuseUnreachable } from "../people/blocking";

export const typingFrames = [
  on("typing", (change, { userId }, { conversationId, isTyping }) => {
    const { chat } = memberIn(change.store, conversationId, userId);
    refuseUnreachable(change.store, chat, userId);
    const others = currentMemberIds(change.store, conversationId).filter((id) => id !== userId);
    change.toUsers(others, { type: "typing", conversationId, userId, isTyping });
  }),
];
