import { useEffect, useEffectEvent } from "react";
import { goToChat } from "../../links/goToChat";
import { useOpenChatId } from "./ChatRows";

/** In wide windows, Alt with an arrow key goes to the chat above or below in the list. Null turns it off. */
export function useDesktopShortcuts(chatIds: string[] | null) {
  const openChatId = useOpenChatId();
  const isOn = chatIds !== null;
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    if (!step || !event.altKey || event.ctrlKey || event.metaKey || event.shiftKey || !chatIds) return;
    event.preventDefault();
    const place = openChatId ? chatIds.indexOf(openChatId) : -1;
    const id = place < 0 ? chatIds[0] : chatIds[place + step];
    if (id) goToChat(id);
  });
  useEffect(() => {
    if (!isOn) return;
    document.addEventListener("keydown", onKey);
    return () => document.removeEventListener("keydown", onKey);
  }, [isOn]);
}
