/*
 * Keeps the notification levels and mute lengths that a person can choose for a chat, and applies
 * a choice. The hours picked become an end time, which goes together with the level through
 * keepChat: first into this phone's row, then to the service. The labels are stored as message
 * keys and translated only when shown.
 */
import { api } from "../foundation/endpoints";
import { msg, t } from "../foundation/i18n";
import type { NotifyLevel } from "../model/enumerations";
import type { IconName } from "../ui/Icon";
import { toast } from "../ui/toast";
import { keepChat } from "./organizeChat";

const HOUR_MS = 3_600_000;

export const LEVEL_ICONS: Readonly<Record<NotifyLevel, IconName>> = {
  all: "notifications-outline",
  mentions: "at-outline",
  none: "notifications-off-outline",
};

/** In the order of the picker. */
export const LEVELS: readonly { id: NotifyLevel; label: string; hint: string }[] = [
  { id: "all", label: msg("All"), hint: msg("Every message notifies you.") },
  {
    id: "mentions",
    label: msg("Mentions"),
    hint: msg("Only @mentions of you and replies to your messages."),
  },
  { id: "none", label: msg("Nothing"), hint: msg("Nothing from this chat notifies you.") },
];

export const MUTE_DURATIONS = [
  { hours: 1, label: msg("1 hour") },
  { hours: 8, label: msg("8 hours") },
  { hours: 24, label: msg("1 day") },
  // Ten years: the service takes no mute without an end.
  { hours: 87_600, label: msg("Until I turn it back on") },
] as const;

const DONE: Record<NotifyLevel, string> = {
  all: msg("Notifications on"),
  mentions: msg("Mentions and replies only"),
  none: msg("Muted"),
};

/** `hours` is null for "all", the only level without an end. */
export async function setChatNotifications(
  conversationId: string,
  level: NotifyLevel,
  hours: number | null,
  meId: string,
) {
  // Both forms come from one reading of the clock, so the row and the request name the same
  // instant: 8 hours give now + 28,800,000 ms. Null stays null in both.
  const mutedUntil = hours === null ? null : Date.now() + hours * HOUR_MS;
  const until = mutedUntil === null ? null : new Date(mutedUntil).toISOString();
  const request = () => api.conversations.mute(conversationId, until, level);
  // When the service refuses, keepChat puts the old marks back and throws again, so the toast
  // below is skipped and the caller gets the error.
  await keepChat(conversationId, () => ({ mutedUntil, notifyLevel: level }), request, meId);
  toast(t(DONE[level]), "success");
}
