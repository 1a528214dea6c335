import type { NativeStackNavigationOptions } from "expo-router";
import { msg, t } from "../foundation/i18n";
import { HEADER_PARTS } from "../ui/headerParts";
import { Fonts } from "../ui/theme";

/** For the headers of all stacks. */
export const HEADER_LOOK: NativeStackNavigationOptions = {
  ...HEADER_PARTS,
  headerBackButtonDisplayMode: "minimal",
  headerShadowVisible: false,
  headerTitleStyle: { fontFamily: Fonts.semibold, fontSize: 17 },
};

interface AppRoute {
  name: string;
  /** With one, the page has a header. Null: the screen sets its title itself. */
  title?: string | null;
  presentation?: "modal" | "fullScreenModal";
  animation?: "fade" | "fade_from_bottom";
  /**
   * Leaving by accident would lose a recording or end a call. This stops the gesture of iOS only: on Android it is the
   * back button, which the page must hold itself (`backButton`).
   */
  isHeld?: boolean;
}

/** What can be shown while somebody is signed in, and how it comes up. */
export const SIGNED_IN_ROUTES: readonly AppRoute[] = [
  { name: "(tabs)" },
  { name: "chat/[id]/index", title: null },
  { name: "chat/[id]/info", title: msg("Details") },
  { name: "chat/[id]/map" },
  { name: "chat/[id]/plans", title: msg("Plans") },
  { name: "plan/[planId]/index" },
  { name: "plan/[planId]/expense", title: msg("Expense"), presentation: "modal" },
  { name: "plan/edit", title: msg("New plan"), presentation: "modal" },
  { name: "user/[id]" },
  { name: "archived", title: msg("Archived") },
  { name: "locked", title: msg("Locked chats") },
  { name: "broadcast/index", title: msg("Broadcast lists") },
  { name: "broadcast/edit", title: null },
  { name: "community/[id]", title: null },
  { name: "broadcast/[id]", title: null },
  { name: "moments/close-friends", title: msg("Close friends") },
  { name: "chat/[id]/media", title: msg("Media, links & files") },
  { name: "chat/[id]/wrapped", presentation: "fullScreenModal", animation: "fade" },
  { name: "profile/edit", title: msg("Edit profile"), presentation: "modal" },
  { name: "chat/new", title: msg("New chat"), presentation: "modal" },
  { name: "call-link", title: msg("Call link"), presentation: "modal" },
  { name: "group-invite", title: msg("Group link"), presentation: "modal" },
  { name: "search", title: msg("Search") },
  { name: "starred", title: msg("Starred") },
  { name: "encryption", title: msg("Encryption") },
  { name: "phrase-check", title: msg("Recovery phrase") },
  { name: "devices", title: msg("Your devices") },
  { name: "storage", title: msg("Storage and data") },
  { name: "passkeys", title: msg("Passkeys") },
  { name: "accounts", title: msg("Accounts") },
  { name: "notification-checkup", title: msg("Notification check-up") },
  { name: "security/[userId]", title: msg("Security code") },
  { name: "meetup/new", title: msg("Plan a meetup"), presentation: "modal" },
  { name: "poll/new", title: msg("New poll"), presentation: "modal" },
  { name: "moments/new", presentation: "fullScreenModal", animation: "fade_from_bottom" },
  { name: "moments/[userId]", presentation: "fullScreenModal", animation: "fade" },
  { name: "media/[blobId]", title: null, presentation: "fullScreenModal", animation: "fade" },
  { name: "media/compose", presentation: "fullScreenModal", animation: "fade_from_bottom" },
  { name: "media/video-note", presentation: "fullScreenModal", animation: "fade_from_bottom", isHeld: true },
  { name: "call/[id]", presentation: "fullScreenModal", animation: "fade", isHeld: true },
];

/** Nothing stands beside such a page, however wide the window. */
export function isFullScreen(segments: readonly string[]): boolean {
  const name = segments.join("/");
  return SIGNED_IN_ROUTES.some((route) => route.name === name && route.presentation === "fullScreenModal");
}

export function routeOptions({
  title,
  presentation,
  animation,
  isHeld,
}: AppRoute): NativeStackNavigationOptions {
  return {
    headerShown: title !== undefined,
    title: title ? t(title) : "",
    presentation,
    ...(animation && { animation }), // without one it is the stack's own, which `undefined` would replace
    gestureEnabled: !isHeld,
  };
}
