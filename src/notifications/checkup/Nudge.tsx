/*
 * Wraps a card with a "Not now" button and keeps the time until which it is put off. That one
 * stored time serves each card built on this, so putting off one puts off the others. Nudge itself
 * doesn't look at it: the caller has to ask useIsSnoozed.
 */
import type { ComponentProps } from "react";
import { t } from "../../foundation/i18n";
import { usePrefsStore } from "../../foundation/prefs";
import { Button } from "../../ui/Button";
import { NudgeCard } from "../../ui/controls/NudgeCard";

const NUDGE_SNOOZE_MS = 7 * 24 * 60 * 60 * 1000;

/** Can be put off for a week. */
export function Nudge({ children, ...card }: ComponentProps<typeof NudgeCard>) {
  return (
    <NudgeCard {...card}>
      <Button title={t("Not now")} variant="ghost" onPress={snooze} />
      {children}
    </NudgeCard>
  );
}

export function useIsSnoozed(): boolean {
  // The clock is read during a render only, so a card comes back with the first render after the
  // time is over.
  return Date.now() < usePrefsStore((prefs) => prefs.checkupNudgeAfter);
}

function snooze() {
  usePrefsStore.getState().set({ checkupNudgeAfter: Date.now() + NUDGE_SNOOZE_MS });
}
