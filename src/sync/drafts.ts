import { create } from "zustand";
import { DRAFT_KEY_PREFIX } from "../db/conversationQueries";
import type { AppDatabase } from "../db/handle";
import { isSame } from "../db/keepEqual";
import { forgetNotes, note, noted, notesUnder } from "../db/notes";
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
  /** Also what has been filled in for that chat. */
  clear(conversationId: string): void;
  /** What somebody has filled in elsewhere. One that corrects what `first` says is over once that has changed. */
  keptForm<Form>(name: string, first: Form, corrects: boolean): Form;
  /** Written when the person pauses. `undefined` forgets it. */
  keepForm(name: string, kept: { form: unknown; first: unknown } | undefined): void;
  /** From here on drafts are stored. */
  hydrate(db: AppDatabase): void;
  /** Writes at once what still waits. */
  flush(): void;
  /** At sign-out. */
  reset(): void;
}

const WRITE_DELAY_MS = 400;
const FORM_KEY_PREFIX = "form:";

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
  /** What is still to be written, by its key. */
  const waiting = new Map<string, { value: unknown; timer: Timer }>();

  return create<DraftStore>()((setState) => ({
    byConversation: {},
    set(conversationId, given) {
      const draft = isEmpty(given) ? undefined : given;
      setState((state) => withDraft(state, conversationId, draft));
      writeLater(DRAFT_KEY_PREFIX + conversationId, draft);
    },
    clear(conversationId) {
      setState((state) => withDraft(state, conversationId, undefined));
      flush();
      if (!attached) return;
      const forms = [...notesUnder(attached, FORM_KEY_PREFIX).keys()];
      const ofChat = forms.filter((name) => name.endsWith(` ${conversationId}`));
      forgetNotes(
        attached,
        ...[DRAFT_KEY_PREFIX + conversationId, ...ofChat.map((name) => FORM_KEY_PREFIX + name)],
      );
    },
    keptForm<Form>(name: string, first: Form, corrects: boolean) {
      const kept = stored(FORM_KEY_PREFIX + name);
      if (!isJsonObject(kept) || (corrects && !isSame(kept.first, first))) return first;
      const form = kept.form as Form;
      // An older version may have kept it, without what has come since.
      return isJsonObject(first) ? { ...first, ...form } : form;
    },
    keepForm(name, kept) {
      writeLater(FORM_KEY_PREFIX + name, kept);
    },
    hydrate(db) {
      attached = db;
      setState({ byConversation: loadDrafts(db) });
    },
    flush,
    reset() {
      for (const { timer } of waiting.values()) clock.clearTimeout(timer);
      waiting.clear();
      attached = null;
      setState({ byConversation: {} });
    },
  }));

  function flush() {
    for (const [key, { value }] of waiting) write(key, value);
  }

  function stored(key: string): unknown {
    const next = waiting.get(key);
    if (next) return next.value;
    const kept = attached && noted(attached, key);
    return kept ? parse(kept) : undefined;
  }

  function writeLater(key: string, value: unknown) {
    clock.clearTimeout(waiting.get(key)?.timer);
    waiting.set(key, { value, timer: clock.setTimeout(() => write(key, value), WRITE_DELAY_MS) });
  }

  function write(key: string, given: unknown) {
    clock.clearTimeout(waiting.get(key)?.timer);
    waiting.delete(key);
    if (!attached) return;
    if (given === undefined) forgetNotes(attached, key);
    else note(attached, key, JSON.stringify(given));
  }
}

/** By chat. */
export function loadDrafts(db: AppDatabase): Record<string, Draft> {
  const drafts = [...notesUnder(db, DRAFT_KEY_PREFIX)].map(([id, value]) => [id, parseDraft(value)] as const);
  return Object.fromEntries(drafts.filter((entry): entry is [string, Draft] => entry[1] !== null));
}

/** The same state when nothing changes, so that nobody is told. */
function withDraft(state: DraftStore, conversationId: string, draft: Draft | undefined) {
  const { [conversationId]: previous, ...others } = state.byConversation;
  if (isSame(draft, previous)) return state;
  return { byConversation: draft ? { ...others, [conversationId]: draft } : others };
}

function isEmpty({ text, replyToId, edit }: Draft) {
  return text.trim() === "" && !replyToId && !edit;
}

function parse(json: string): unknown {
  try {
    return JSON.parse(json);
  } catch {
    return undefined;
  }
}

function parseDraft(json: string): Draft | null {
  const stored = parse(json);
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
