import { create } from "zustand";

export type Translation = { of: string } & (
  | { working: true }
  | { working?: undefined; text: string; from: string | undefined; to: string }
);

interface MessageExtras {
  /** By message id: whose voice is being turned into text now. */
  transcribing: Readonly<Record<string, true>>;
  /** By message id. `of` is the text that it belongs to: an edited message has none any more. */
  translations: Readonly<Record<string, Translation>>;
  setTranscribing(messageId: string, isOn: boolean): void;
  setTranslation(messageId: string, translation: Translation | null): void;
  reset(): void;
}

/** What this phone adds to messages for as long as the app runs. Nothing of it is stored. */
export const useMessageExtras = create<MessageExtras>()((set) => ({
  transcribing: {},
  translations: {},
  setTranscribing: (messageId, isOn) =>
    set(({ transcribing }) => ({ transcribing: withEntry(transcribing, messageId, isOn || null) })),
  setTranslation: (messageId, translation) =>
    set(({ translations }) => ({ translations: withEntry(translations, messageId, translation) })),
  reset: () => set({ transcribing: {}, translations: {} }),
}));

/** Undefined once the message says something else. */
export function translationIn(
  translations: MessageExtras["translations"],
  { id, content }: { id: string; content: { text?: unknown } },
): Translation | undefined {
  const translation = translations[id];
  return translation?.of === content.text ? translation : undefined;
}

function withEntry<Entry>(entries: Readonly<Record<string, Entry>>, id: string, entry: Entry | null) {
  const { [id]: _, ...others } = entries;
  return entry === null ? others : { ...others, [id]: entry };
}
