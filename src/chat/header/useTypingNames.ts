import { useMemo } from "react";
import type { User } from "../../db/peopleQueries";
import { t } from "../../foundation/i18n";
import { useTypingStore } from "../../sync/typing";

/** Who else types in the chat now. */
export function useTypingNames(
  conversationId: string,
  meId: string,
  usersById: ReadonlyMap<string, User>,
): readonly string[] {
  // The store takes everybody out whose time has run out.
  const typing = useTypingStore(({ byConversation }) => byConversation[conversationId]);
  return useMemo(
    () =>
      Object.keys(typing ?? {})
        .filter((userId) => userId !== meId)
        .map((userId) => usersById.get(userId)?.displayName ?? t("Someone")),
    [typing, meId, usersById],
  );
}
