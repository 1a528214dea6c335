import { createContext, useContext } from "react";
import { type StoreApi, useStore } from "zustand";
import type { MessageRow } from "../bubbles/messageRow";
import type { ChatFacts } from "../chats/chatFacts";
import type { Message } from "../db/messageQueries";
import type { Mention } from "../model/content";
import type { ReportTarget } from "../people/reportTarget";
import type { OutgoingMessage } from "../sync/outgoing/sending";

/** The messages are drawn first. What else the screen sets going when it opens waits this long. */
export const GLANCE_MS = 100;

/** What the pieces of one conversation screen share. It stays the same object while the screen lives. */
export interface ChatControls {
  id: string;
  meId: string;
  panels: StoreApi<ChatPanels>;
  jumpToMessage(messageId: string): void;
  showNewest(): void;
  /** What a message answers that is sent now. Whatever waits first takes it before that. Null when it is gone. */
  replyToId(): string | null;
  /** The answered message is part of the draft, so it is kept with it. */
  setReplyTarget(message: Message | null): void;
  /** Into this chat, once the person has seen whose security codes have changed. */
  send(messages: ChatMessage | readonly ChatMessage[], replyToId?: string | null): void;
  /**
   * `send` does it too: the list goes to the new message, and the next one answers nothing, unless the person has begun
   * another answer since.
   */
  afterOwnSend(replyToId: string | null): void;
}

export type ChatMessage = Pick<OutgoingMessage, "kind" | "content" | "attachments">;

/** What stands open on the screen. A sheet shows while its field is set; only who reads a field is drawn again. */
export interface ChatPanels {
  editing: { id: string; text: string; mentions: Mention[] } | null;
  /** The message whose actions are offered, as it was at the long press. */
  actionRow: MessageRow | null;
  infoRow: MessageRow | null;
  /** A poll whose votes are listed. */
  votesRow: MessageRow | null;
  forwardRows: readonly Pick<MessageRow, "message">[] | null;
  /** Message ids; without a set nothing is being selected. */
  selection: ReadonlySet<string> | null;
  reportTarget: ReportTarget | null;
  editHistoryId: string | null;
  emojiPicker: { mode: "react"; row: MessageRow } | { mode: "quick"; index: number } | null;
  scheduleTarget: ScheduleTarget | null;
  remindRow: MessageRow | null;
  /** Waits for the person's answer about changed security codes. */
  heldSend: HeldSend | null;
  /** Jumped to a moment ago. */
  highlightedId: string | null;
  /** The newest message when the reader went up from there; null at the newest end. */
  leftNewestAt: string | null;
}

export type ScheduleTarget = NewSchedule | { mode: "move"; id: string; text: string };

interface NewSchedule {
  mode: "new";
  /** Of the message to be. However often the person has to try, it goes out once. */
  id: string;
  text: string;
  mentions: Mention[];
  replyToId: string | null;
  /** Told to whoever holds the text: what is written in the sheet belongs to the draft, too. */
  onWrite(text: string): void;
  onClosed(isScheduled: boolean): void;
}

export interface HeldSend {
  /** Verified contacts of the chat it goes to, whose codes have changed since. */
  userIds: readonly string[];
  answer(goesAhead: boolean): void;
}

export const NOTHING_OPEN: ChatPanels = {
  editing: null,
  actionRow: null,
  infoRow: null,
  votesRow: null,
  forwardRows: null,
  selection: null,
  reportTarget: null,
  editHistoryId: null,
  emojiPicker: null,
  scheduleTarget: null,
  remindRow: null,
  heldSend: null,
  highlightedId: null,
  leftNewestAt: null,
};

export const ChatControlsContext = createContext<ChatControls | null>(null);
export const ChatFactsContext = createContext<ChatFacts | null>(null);

export function useChatControls(): ChatControls {
  return given(useContext(ChatControlsContext));
}

export function usePanel<Value>(select: (panels: ChatPanels) => Value): Value {
  return useStore(useChatControls().panels, select);
}

export function useChatFacts(): ChatFacts {
  return given(useContext(ChatFactsContext));
}

function given<Value>(value: Value | null): Value {
  if (!value) throw new Error("Only inside an open chat");
  return value;
}
