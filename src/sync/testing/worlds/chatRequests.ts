import { getConversation } from "../../../db/conversationQueries";
import { newestSeq } from "../../../db/messageQueries";
import { listMembers } from "../../../db/peopleQueries";
import type { App } from "./App";
import type { World } from "./World";

/** What people do with whole chats. With how often each comes. */
export const CHAT_OPERATIONS = {
  "keep chat": 1,
  "rename chat": 0.7,
  "clear chat": 0.3,
  "leave chat": 0.3,
  "bring back": 1,
};
export type ChatOperation = keyof typeof CHAT_OPERATIONS;

/** Route and body of the request by which the app does it; nothing when there is nothing to do. */
export function chatRequest(
  operation: ChatOperation,
  { db }: App,
  chat: string,
  { chance, isSealed }: Pick<World, "chance" | "isSealed">,
): [route: string, body?: object] | undefined {
  const address = `/conversations/${chat}`;
  const isGroup = getConversation(db, chat)?.kind === "group";
  switch (operation) {
    case "keep chat": {
      const mark = chance.pick(["pinned", "archived", "favorite", "unread"]);
      return [`PUT ${address}/organize`, { [mark]: chance.chance(0.5) }];
    }
    case "rename chat":
      return isGroup ? [`PATCH ${address}`, { name: `Name ${chance.below(1000)}` }] : undefined;
    case "clear chat":
      return [`PUT ${address}/clear`, { upToSeq: newestSeq(db, chat), remove: false }];
    case "leave chat":
      return isGroup ? [`POST ${address}/leave`] : undefined;
    case "bring back": {
      const gone = listMembers(db, chat).find(({ leftAt }) => leftAt !== null);
      // The keys to what others wrote meanwhile may have left with them.
      const shareHistory = !isSealed && chance.chance(0.5);
      return gone && [`POST ${address}/members`, { userIds: [gone.userId], shareHistory }];
    }
  }
}
