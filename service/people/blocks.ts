import type { Change } from "../Change";
import { existingDirectChat } from "../chats/directChats";
import { signedIn } from "../endpoint";
import { Failure, notFound } from "../failure";
import { watchPositions } from "../locations/positions";
import { endSharesOf } from "../locations/sharing";
import { MESSAGES } from "../messages";
import { watchMomentsBetween } from "../moments/moments";
import { blockedBy } from "./blocking";
import { tellBlock } from "./presence";

export const blockEndpoints = [
  signedIn("GET /blocks", null, ({ store }, { userId }) => ({ userIds: blockedBy(store, userId) })),

  signedIn("PUT /blocks/{userId}", null, (change, asker, { path }) => {
    if (path.userId === asker.userId) throw new Failure("bad_request", MESSAGES.notAllowed);
    if (!change.store.first("select 1 from users where id = ?", path.userId)) throw notFound();
    const pair: [string, string] = [asker.userId, path.userId];
    const block = () => change.store.put("blocks", { user_id: asker.userId, blocked_id: path.userId });
    watchMomentsBetween(change, pair, () => watchPositions(change, pair, block));
    // Else, let in again some day, that person would see at once where one is.
    const chat = existingDirectChat(change.store, ...pair);
    if (chat) endSharesOf(change, asker.userId, { conversationId: chat });
    return tellBlocks(change, asker.userId, path.userId);
  }),

  signedIn("DELETE /blocks/{userId}", null, (change, asker, { path }) => {
    watchMomentsBetween(change, [asker.userId, path.userId], () =>
      change.store.run("delete from blocks where user_id = ? and blocked_id = ?", asker.userId, path.userId),
    );
    return tellBlocks(change, asker.userId, path.userId);
  }),
];

function tellBlocks(change: Change, userId: string, otherId: string) {
  const userIds = blockedBy(change.store, userId);
  change.toUsers([userId], { type: "blocks", userIds });
  tellBlock(change, userId, otherId);
  return { userIds };
}
