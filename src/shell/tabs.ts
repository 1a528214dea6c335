import { msg } from "../foundation/i18n";
import type { TabBadges } from "./badges";

const CHATS = {
  name: "chats",
  label: msg("Chats"),
  icon: "chatbubbles",
  sf: "bubble.left.and.bubble.right.fill",
  material: "chat",
  countOf: (badges: TabBadges) => badges.unread,
} as const;

const CALLS = {
  name: "calls",
  label: msg("Calls"),
  icon: "call",
  sf: "phone.fill",
  material: "call",
  countOf: (badges: TabBadges) => badges.missedCalls,
} as const;

const SETTINGS = {
  name: "settings",
  label: msg("Settings"),
  icon: "settings",
  sf: "gearshape.fill",
  material: "settings",
  countOf: () => 0,
} as const;

export type Tab = typeof CHATS | typeof CALLS | typeof SETTINGS;

/** In the order of the bar. */
export const TABS: readonly Tab[] = [CHATS, CALLS, SETTINGS];

/** The tab that a page belongs to; a chat is one of the chats. */
export function tabAt(path: string): Tab["name"] | null {
  if (path === "/" || path === "/chats" || path.startsWith("/chat/")) return "chats";
  if (path === "/calls") return "calls";
  return path === "/settings" ? "settings" : null;
}
