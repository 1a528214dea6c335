import { eq, like } from "drizzle-orm";
import { create } from "zustand";
import { DRAFT_KEY_PREFIX } from "../db/conversationQueries";
import type { AppDatabase } from "../db/handle";
import { keepEqual } from "../db/keepEqual";
import { kv } from "../db/schema/queues";
import type { Mention } from "../model/content";
import { isJsonObject } from "../model/json";
import { mentionsOf } from "../model/mentions";
import { type Clock, systemClock, type Timer } from "./clock";

/** What somebody is writing into a chat. It outlasts every sheet and screen on which they do so. */
export interface Draft {
  text: string;
  replyToId: string | null;
  mentions?: Mention[];
  /** The correction of a message, as far as it has come. */
  edit?: { id: string; text: string; mentions: Mention[] };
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

const WRITE_DELAY_MS = 400;

export const useDraftStore = createDraftStore(systemClock);

/** Changes a part of the draft. */
export function changeDraft(conversationId: string, part: Partial<Draft>) {
  const { byConversation, set } = useDraftStore.getState();
  const draft = byConversation[conversationId] ?? { text: "", replyToId: null };
  set(conversationId, { ...draft, ...part });
}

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
    const key = DRAFT_KEY_PREFIX + conversationId;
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
    .where(like(kv.key, `${DRAFT_KEY_PREFIX}%`))
    .all();
  const drafts = rows.map(
    ({ key, value }) => [key.slice(DRAFT_KEY_PREFIX.length), parseDraft(value)] as const,
  );
  return Object.fromEntries(drafts.filter((entry): entry is [string, Draft] => entry[1] !== null));
}

/** The same state when nothing changes, so that nobody is told. */
function withDraft(state: DraftStore, conversationId: string, draft: Draft | undefined) {
  const { [conversationId]: previous, ...others } = state.byConversation;
  if (keepEqual(draft, previous) === previous) return state;
  return { byConversation: draft ? { ...others, [conversationId]: draft } : others };
}

function isEmpty({ text, replyToId, edit }: Draft) {
  return text.trim() === "" && !replyToId && !edit;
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
  const { edit } = stored;
  const draft: Draft = {
    text: typeof stored.text === "string" ? stored.text : "",
    replyToId: typeof stored.replyToId === "string" ? stored.replyToId : null,
    ...(mentions.length > 0 && { mentions }),
    ...(isJsonObject(edit) && {
      edit: { id: String(edit.id), text: String(edit.text), mentions: mentionsOf(edit) },
    }),
  };
  return isEmpty(draft) ? null : draft;
}
