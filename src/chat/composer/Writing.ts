import { createStore } from "zustand";
import { excessOf } from "../../foundation/excess";
import type { Mention } from "../../model/content";
import { LIMITS } from "../../model/limits";
import { applyMention, pruneMentions } from "../../model/mentions";
import { type FormatStyle, type TextSelection, toggleFormat } from "./toggleFormat";

export interface WrittenText {
  text: string;
  mentions: Mention[];
}

interface WritingState extends WrittenText {
  selection: TextSelection;
  /** Where the field is to put its selection; it keeps its own from then on. */
  placedSelection: TextSelection | null;
}

interface Listeners {
  /** No message is being edited then. */
  onChangeDraft(draft: WrittenText): void;
  onChangeEdit(message: WrittenText): void;
  onTyping(isTyping: boolean): void;
}

const NOTHING: WrittenText = { text: "", mentions: [] };

/**
 * The text in a chat's composer. It lives outside the component, so that a key press draws the field alone, and a
 * send that had to wait takes the text as it is then.
 */
export class Writing {
  readonly state;
  /** What was being written before a message came in to be edited. */
  private setAside: WrittenText | null = null;
  private wasTyping = false;
  /** By the text that they went from with their names: a browser that undoes that brings back the text alone. */
  private readonly goneMentions = new Map<string, Mention[]>();

  constructor(
    draft: WrittenText,
    private readonly listeners: Listeners,
  ) {
    this.state = createStore<WritingState>(() => ({ ...draft, ...caretAt(draft.text.length) }));
  }

  /** What the person typed. */
  type(text: string) {
    const { text: before, mentions: known, selection } = this.state.getState();
    if (text === before) return; // the field has taken what it was given
    const left = this.mentionsLeftIn(text);
    const gone = this.goneMentions.get(text) ?? [];
    const mentions = gone.length > left.length ? gone : left; // the same name may be somebody else's by now
    if (mentions.length < known.length) this.goneMentions.set(before, known);
    const caret = Math.min(Math.max(selection.end + text.length - before.length, 0), text.length);
    this.write({ text, mentions }, caretAt(caret));
    const isTyping = text.trim() !== "";
    if (isTyping || this.wasTyping) this.tellTyping(isTyping);
  }

  /** What was written in a sheet. It tells nobody that they are being written to. */
  replace(text: string) {
    this.write({ text, mentions: this.mentionsLeftIn(text) }, caretAt(text.length));
  }

  select(selection: TextSelection) {
    this.state.setState({ selection, placedSelection: null });
  }

  pickMention(candidate: Mention) {
    const { text, mentions, selection } = this.state.getState();
    const applied = applyMention(text, selection.end, candidate);
    if (!applied) return;
    this.write(
      { text: applied.text, mentions: pruneMentions(applied.text, [...mentions, applied.mention]) },
      placed({ start: applied.caret, end: applied.caret }),
    );
  }

  /** False when nothing was there to format. */
  format(style: FormatStyle): boolean {
    const { text, selection } = this.state.getState();
    const formatted = toggleFormat(text, selection, style);
    if (!formatted) return false;
    const mentions = this.mentionsLeftIn(formatted.text);
    this.write({ text: formatted.text, mentions }, placed(formatted.selection));
    return true;
  }

  /** The draft may change elsewhere too: the same chat can stand open twice, and others lead here with a text. */
  follow(draft: WrittenText) {
    const own = this.setAside ?? this.state.getState();
    // A blank one is not kept.
    if (draft.text === own.text || (!draft.text.trim() && !own.text.trim())) return;
    if (this.setAside) this.setAside = draft;
    else this.state.setState({ ...draft, ...caretAt(draft.text.length) });
  }

  /** Null ends the editing and brings back what was being written before. */
  edit(message: WrittenText | null) {
    if (message) {
      const { text, mentions } = this.state.getState();
      this.setAside ??= { text, mentions };
      this.state.setState({ ...message, ...caretAt(message.text.length) });
    } else if (this.setAside) {
      const draft = this.setAside;
      this.setAside = null;
      this.write(draft, caretAt(draft.text.length));
      if (this.wasTyping) this.tellTyping(false);
    }
  }

  /** As it may go out: null when it is blank or too long. */
  outgoing(): WrittenText | null {
    const text = this.state.getState().text.trim();
    if (!text || excessOf(text) > 0) return null;
    return { text, mentions: outgoingMentions(text, this.state.getState().mentions) };
  }

  clear() {
    this.goneMentions.clear();
    this.write(NOTHING, caretAt(0));
    this.tellTyping(false);
  }

  private write(written: WrittenText, selection: Pick<WritingState, "selection" | "placedSelection">) {
    this.state.setState({ ...written, ...selection });
    if (this.setAside) this.listeners.onChangeEdit(written);
    else this.listeners.onChangeDraft(written);
  }

  private mentionsLeftIn(text: string): Mention[] {
    const { mentions } = this.state.getState();
    return mentions.length > 0 ? pruneMentions(text, mentions) : mentions;
  }

  private tellTyping(isTyping: boolean) {
    this.wasTyping = isTyping;
    this.listeners.onTyping(isTyping);
  }
}

/** Those that are left in a text. The service refuses a message with too many of them for good. */
export function outgoingMentions(text: string, mentions: Mention[]): Mention[] {
  return pruneMentions(text, mentions).slice(0, LIMITS.MAX_MENTIONS);
}

function caretAt(position: number) {
  return { selection: { start: position, end: position }, placedSelection: null };
}

function placed(selection: TextSelection) {
  return { selection, placedSelection: selection };
}
