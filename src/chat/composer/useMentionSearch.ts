import { useState } from "react";
import { useStore } from "zustand";
import { filterCandidates, mentionQueryAt } from "../../model/mentions";
import type { WritingKey } from "../../platform/contracts";
import type { PersonToMention } from "./MentionPicker";
import type { Writing } from "./Writing";

/** The people to offer for the mention being typed, and how a keyboard chooses among them. */
export function useMentionSearch(writing: Writing, people: PersonToMention[]) {
  const query = useStore(writing.state, ({ text, selection }) =>
    people.length > 0 ? (mentionQueryAt(text, selection.end)?.query ?? null) : null,
  );
  const [choice, setChoice] = useState<{ query: string | null; place: number | null }>({ query, place: 0 });
  // With each letter the best match comes first again, also after Escape.
  const place = choice.query === query ? choice.place : 0;
  const candidates = query === null || place === null ? [] : filterCandidates(people, query);
  const marked = place === null ? undefined : candidates[place];

  const takeKey = (key: WritingKey): boolean => {
    if (place === null || !marked) return false;
    if (key === "Enter" || key === "Tab") writing.pickMention(marked);
    else if (key === "Escape") setChoice({ query, place: null });
    else {
      const step = key === "ArrowDown" ? 1 : candidates.length - 1;
      setChoice({ query, place: (place + step) % candidates.length });
    }
    return true;
  };
  return { candidates, marked, takeKey };
}
