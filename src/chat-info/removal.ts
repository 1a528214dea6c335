/*
 * Decides whether a member may be removed from the group, and does it after a question.
 */
import type { SteadyMember } from "../chats/chatFacts";
import { api } from "../foundation/endpoints";
import { t } from "../foundation/i18n";
import { canRemoveMember } from "../model/conversations";
import { confirm } from "../ui/ask";
import type { InfoPage } from "./infoPage";

/**
 * `rights.role` is my role and `role` is theirs. Nobody can remove themselves this way.
 */
export function canRemove({ isActiveGroup, meId, rights }: InfoPage, { userId, role }: SteadyMember) {
  return isActiveGroup && userId !== meId && canRemoveMember(rights.role, role);
}

/** The person leaves the list when the service tells everybody of it. */
export async function confirmRemoval({ chat, usersById, run }: InfoPage, userId: string) {
  const isSure = await confirm({
    title: t("Remove {value}?", { value: usersById.get(userId)?.displayName ?? t("member") }),
    action: t("Remove"),
    destructive: true,
  });
  // The answer of `run` is not needed, as `run` itself tells of a failure.
  if (isSure) await run(() => api.conversations.removeMember(chat.id, userId));
}
