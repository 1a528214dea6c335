import { eq, like } from "drizzle-orm";
import { create } from "zustand";
import type { AppDatabase } from "../db/handle";
import { keepEqual } from "../db/keepEqual";
import { kv } from "../db/schema/queues";
import type { Mention } from "../model/content";
import { isJsonObject } from "../model/json";
import { mentionsOf } from "../model/mentions";
import { type Clock, systemClock, type Timer } from "./clock";

/** What stands in a chat's composer. */
export interface Draft {
  text: string;
  replyToId: string | null;
  mentions?: Mention[];
}

interface DraftStore {
  /** Without the empty ones. */
  byConversation: Record<string, Draft>;
  /** Called at every keystroke, written when the person pauses. */
  set(conversationId: string, draft: Draft): void;
  clear(conversationId: string): void;
  /** From here on drafts are stored. */
  hydrate(db: AppDatabase): void;
  /** Writes at once what still waits. */
  flush(): void;
  /** At sign-out. */
  reset(): void;
}

const KEY_PREFIX = "draft:";
const WRITE_DELAY_MS = 400;

export const useDraftStore = createDraftStore(systemClock);

/** The system may end an app in the background without a word. */
export function flushDrafts() {
  useDraftStore.getState().flush();
}

/** The app has one; tests have one for each phone they play. */
export function createDraftStore(clock: Clock) {
  let attached: AppDatabase | null = null;
  const writes = new Map<string, Timer>();

  return create<DraftStore>()((setState, getState) => ({
    byConversation: {},
    set(conversationId, given) {
      const draft = isEmpty(given) ? undefined : given;
      setState((state) => withDraft(state, conversationId, draft));
      cancelWrite(conversationId);
      const write = () => {
        writes.delete(conversationId);
        store(conversationId, draft);
      };
      writes.set(conversationId, clock.setTimeout(write, WRITE_DELAY_MS));
    },
    clear(conversationId) {
      cancelWrite(conversationId);
      setState((state) => withDraft(state, conversationId, undefined));
      store(conversationId, undefined);
    },
    hydrate(db) {
      attached = db;
      setState({ byConversation: loadDrafts(db) });
    },
    flush() {
      for (const conversationId of [...writes.keys()]) {
        cancelWrite(conversationId);
        store(conversationId, getState().byConversation[conversationId]);
      }
    },
    reset() {
      for (const conversationId of [...writes.keys()]) cancelWrite(conversationId);
      attached = null;
      setState({ byConversation: {} });
    },
  }));

  function cancelWrite(conversationId: string) {
    clock.clearTimeout(writes.get(conversationId));
    writes.delete(conversationId);
  }

  function store(conversationId: string, draft: Draft | undefined) {
    const key = KEY_PREFIX + conversationId;
    if (!draft) {
      attached?.delete(kv).where(eq(kv.key, key)).run();
      return;
    }
    const value = JSON.stringify(draft);
    attached?.insert(kv).values({ key, value }).onConflictDoUpdate({ target: kv.key, set: { value } }).run();
  }
}

/** By chat. */
export function loadDrafts(db: AppDatabase): Record<string, Draft> {
  const rows = db
    .select()
    .from(kv)
    .where(like(kv.key, `${KEY_PREFIX}%`))
    .all();
  const drafts = rows.map(({ key, value }) => [key.slice(KEY_PREFIX.length), parseDraft(value)] as const);
  return Object.fromEntries(drafts.filter((entry): entry is [string, Draft] => entry[1] !== null));
}

/** The same state when nothing changes, so that nobody is told. */
function withDraft(state: DraftStore, conversationId: string, draft: Draft | undefined) {
  const { [conversationId]: previous, ...others } = state.byConversation;
  if (keepEqual(draft, previous) === previous) return state;
  return { byConversation: draft ? { ...others, [conversationId]: draft } : others };
}

function isEmpty({ text, replyToId }: Draft) {
  return text.trim() === "" && !replyToId;
}

function parseDraft(json: string): Draft | null {
  let stored: unknown;
  try {
    stored = JSON.parse(json);
  } catch {
    return null;
  }
  if (!isJsonObject(stored)) return null;
  const mentions = mentionsOf(stored);
  const draft: Draft = {
    text: typeof stored.text === "string" ? stored.text : "",
    replyToId: typeof stored.replyToId === "string" ? stored.replyToId : null,
    ...(mentions.length > 0 && { mentions }),
  };
  return isEmpty(draft) ? null : draft;
}
