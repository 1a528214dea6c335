import { useEffect, useLayoutEffect, useState } from "react";
import { useAuthStore } from "../../auth/authStore";
import { listConversations } from "../../db/conversationQueries";
import { useDbQuery } from "../../db/liveQuery";
import { mediaByChat } from "../../db/sharedContent";
import { usePrefsStore } from "../../foundation/prefs";
import { useHiddenChats } from "../../locks/chatLock";
import {
  clearAllMedia,
  forgetBlobs,
  type MediaUsage,
  mediaUsage,
  trimMediaCache,
} from "../../media-pipeline/mediaCache";
import { storageByChat, usageWithout } from "./chatStorage";

const RECOUNT_MS = 1000;
const NOTHING: MediaUsage = { total: 0, byBlob: new Map() };

/** What this phone keeps of the chats' media, and the ways to have less of it. */
export function useStorage() {
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const hiddenChats = useHiddenChats();
  const [changes, setChanges] = useState(0);
  const [recount, setRecount] = useState(0);
  const [usage, setUsage] = useState(NOTHING);
  // Off the page at once, and for as long as it is open.
  const [cleared, setCleared] = useState<ReadonlySet<string>>(new Set());

  // Walks through folders, so not while rendering.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each recount is a reason to look again
  useLayoutEffect(() => setUsage(mediaUsage()), [recount]);
  useEffect(() => {
    if (changes === 0) return;
    const timer = setTimeout(() => setRecount(changes), RECOUNT_MS);
    return () => clearTimeout(timer);
  }, [changes]);

  const items = useDbQuery((db) => listConversations(db, meId), [meId], ["conversations"]);
  const media = useDbQuery(mediaByChat, [recount], ["messages"]);
  const shown = usageWithout(usage, cleared);

  const leaveOut = (blobIds: Iterable<string>) => {
    setCleared((before) => new Set([...before, ...blobIds]));
    setChanges((count) => count + 1);
  };
  return {
    meId,
    total: shown.total,
    chats: storageByChat(
      items.filter(({ conversation }) => !hiddenChats.has(conversation.id)),
      media,
      shown,
    ),
    clear(blobIds: Set<string>) {
      forgetBlobs(blobIds);
      leaveOut(blobIds);
    },
    async clearAll() {
      await clearAllMedia();
      leaveOut(usage.byBlob.keys());
    },
    keepAtMost(bytes: number) {
      usePrefsStore.getState().set({ mediaKeepBytes: bytes });
      trimMediaCache(bytes);
      setChanges((count) => count + 1);
    },
  };
}
