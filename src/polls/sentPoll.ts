import { db } from "../db/connection";
import { getMessage, type Message } from "../db/messageQueries";
import { PollContent } from "../model/content";

interface SentPoll {
  message: Message;
  poll: PollContent;
}

/** As it stands now; null when the message is gone or no poll. */
export function sentPoll(messageId: string): SentPoll | null {
  const message = getMessage(db, messageId);
  const poll = PollContent.safeParse(message?.content).data;
  return message && poll ? { message, poll } : null;
}
