import { db } from "../db/connection";
import { directChatWith } from "../db/sharedChats";
import { api } from "../foundation/endpoints";
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import type { ConversationView } from "../model/views";
import { storeChat } from "../sync/storeChat";
import { tell } from "../ui/ask";
import { directChatId } from "./directChatId";
import { GROUP_KINDS, type GroupKind } from "./groupKinds";

// Both answer the id of the chat to open, or null once they have told why there is none.

/** Also with oneself, for notes. One that this phone doesn't know yet may exist all the same: the service tells. */
export async function startDirect(
  userId: string,
  meId: string,
  problem = t("Could not start chat"),
): Promise<string | null> {
  const known = directChatWith(db, meId, userId);
  if (known) return known.id;
  try {
    return await directChatId(userId, meId);
  } catch (error) {
    void tell(problem, errorMessage(error));
    return null;
  }
}

interface NewGroup {
  kind: GroupKind;
  name: string;
  memberIds: string[];
  /** The community that it shall belong to. */
  communityId?: string;
}

export async function startGroup(group: NewGroup, meId: string): Promise<string | null> {
  const { kind, memberIds, communityId } = group;
  const name = group.name.trim();
  const needsFriends = kind === "group" && !communityId;
  if (!name || (needsFriends && memberIds.length === 0)) {
    void tell(name ? t("Pick at least one friend") : t(GROUP_KINDS[kind].nameless));
    return null;
  }

  let chat: ConversationView;
  try {
    const variant = kind === "group" ? undefined : kind;
    chat = await api.conversations.createGroup({ name, memberIds, variant });
  } catch (error) {
    void tell(t("Could not create group"), errorMessage(error));
    return null;
  }
  // From here on the group exists: whoever read that it failed would make a second one.
  storeChat(chat, meId);
  if (communityId) await putInto(communityId, chat.id);
  return chat.id;
}

async function putInto(communityId: string, groupId: string) {
  try {
    await api.conversations.setInCommunity(communityId, groupId, true);
  } catch (error) {
    void tell(t("The group is ready, but could not be put into the community"), errorMessage(error));
  }
}
