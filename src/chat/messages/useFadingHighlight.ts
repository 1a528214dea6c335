/*
 * Watches the chat's panels and clears `highlightedId` 1.8 seconds after it was last set to
 * another message.
 */
import { useEffect } from "react";
import type { StoreApi } from "zustand";
import type { ChatPanels } from "../chatControls";

const HIGHLIGHT_MS = 1800;

/** Lets go of the highlighted message after a moment. */
export function useFadingHighlight(panels: StoreApi<ChatPanels>) {
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const follow = ({ highlightedId }: ChatPanels, before?: ChatPanels) => {
      // Other panel changes must not restart the timer. The first call has no earlier state, so a
      // highlight set before the effect ran gets its timer too.
      if (highlightedId === before?.highlightedId) return;
      clearTimeout(timer);
      if (highlightedId) timer = setTimeout(() => panels.setState({ highlightedId: null }), HIGHLIGHT_MS);
    };
    follow(panels.getState());
    const stop = panels.subscribe(follow);
    return () => {
      clearTimeout(timer);
      stop();
    };
  }, [panels]);
}
