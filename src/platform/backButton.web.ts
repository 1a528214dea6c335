import type { BackButton } from "./contracts";

interface Navigation {
  currentEntry: { index: number };
  addEventListener(type: "navigate", listener: (event: Leaving) => void): void;
}

interface Leaving extends Event {
  navigationType: "push" | "reload" | "replace" | "traverse";
  /** Not by the app itself. */
  userInitiated: boolean;
  destination: { index: number };
}

interface Holder {
  goBack(): void;
  /** Windows hear of that key by themselves. */
  hearsEscape: boolean;
}

const { navigation } = globalThis as { navigation?: Navigation };

/** The last one is asked, as on phones. */
const holders: Holder[] = [];

/** In browsers their Back button, and the Escape key, lead out of what is under way. */
export const backButton: BackButton = {
  hold: (onPress = () => {}) => holdBack({ goBack: onPress, hearsEscape: true }),
};

export function holdBack(holder: Holder): () => void {
  holders.push(holder);
  return () => void holders.splice(holders.indexOf(holder), 1);
}

document.addEventListener("keydown", (event) => {
  const front = holders.at(-1);
  if (event.key === "Escape" && !event.defaultPrevented && front?.hearsEscape) front.goBack();
});

// A browser knows pages only: its Back button would leave the one below, with everything open above it.
navigation?.addEventListener("navigate", (event) => {
  const isBack =
    event.navigationType === "traverse" && event.destination.index < navigation.currentEntry.index;
  const front = holders.at(-1);
  if (!front || !isBack || !event.userInitiated || !event.cancelable) return;
  event.preventDefault();
  front.goBack();
});
