import { type ComponentRef, memo, startTransition, useEffect, useRef, useState } from "react";
import { ScrollView, StyleSheet } from "react-native";
import { useAuthStore } from "../auth/authStore";
import { chatTitles } from "../db/conversationQueries";
import type { AppDatabase } from "../db/handle";
import { useDbQuery } from "../db/liveQuery";
import type { User } from "../db/peopleQueries";
import { ftsSearch } from "../db/search";
import { useUsersById } from "../db/useUsersById";
import { t } from "../foundation/i18n";
import { useHiddenChats } from "../locks/chatLock";
import { KEPT_TAPS } from "../platform/keptTaps";
import { RowKeys, RowsEntry } from "../platform/RowKeys";
import { EmptyState } from "../ui/EmptyState";
import { type Find, FoundMessage } from "./FoundMessage";

/** The messages with these words. Apart from the field, so that a key press doesn't draw them anew. */
export const Finds = memo(function Finds({ text }: { text: string }) {
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const usersById = useUsersById();
  const hiddenChats = useHiddenChats();
  const finds = useDbQuery(
    (db) => findMessages(db, text, hiddenChats, usersById, meId),
    [text, hiddenChats, usersById, meId],
    text === "" ? [] : ["messages", "conversations", "conversation_members"],
  );
  const list = useRef<ComponentRef<typeof ScrollView>>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: other words begin at the top again
  useEffect(() => list.current?.scrollTo({ y: 0, animated: false }), [text]);
  const count = useGrowingCount(text, finds.length);
  return (
    <RowKeys style={styles.list}>
      <ScrollView ref={list} {...KEPT_TAPS} style={styles.list}>
        {finds.length > 0 ? <RowsEntry /> : <NoFinds text={text} />}
        {finds.slice(0, count).map((find) => (
          <FoundMessage
            key={find.messageId}
            find={find}
            sender={usersById.get(find.senderId)}
            isMine={find.senderId === meId}
          />
        ))}
      </ScrollView>
    </RowKeys>
  );
});

/** A little more than the screen shows. */
const DRAWN_AT_ONCE = 10;

/** How many finds to draw: those in sight first and the others bit by bit, so that the screen never stands still. */
function useGrowingCount(text: string, total: number): number {
  const [drawn, setDrawn] = useState({ text, count: DRAWN_AT_ONCE });
  const isOther = drawn.text !== text;
  const count = isOther ? DRAWN_AT_ONCE : drawn.count;
  useEffect(() => {
    // Also without finds: the same words typed again begin with few, too.
    if (isOther || count < total) startTransition(() => setDrawn({ text, count: count + DRAWN_AT_ONCE }));
  }, [isOther, text, count, total]);
  return count;
}

function findMessages(
  db: AppDatabase,
  text: string,
  without: ReadonlySet<string>,
  usersById: ReadonlyMap<string, User>,
  meId: string,
): Find[] {
  const hits = ftsSearch(db, text, { without });
  if (hits.length === 0) return [];
  const titles = chatTitles(
    db,
    hits.map(({ conversationId }) => conversationId),
    usersById,
    meId,
  );
  return hits.map((hit) => ({ ...hit, title: titles.get(hit.conversationId) ?? t("Chat") }));
}

function NoFinds({ text }: { text: string }) {
  return text === "" ? (
    <EmptyState
      icon="text-outline"
      title={t("Search your messages")}
      text={t("Everything is searched on this phone; nothing leaves it.")}
    />
  ) : (
    <EmptyState
      icon="search-outline"
      title={t("No matches")}
      text={t("Nothing contains “{debounced}”.", { debounced: text })}
    />
  );
}

const styles = StyleSheet.create({ list: { flex: 1 } });
