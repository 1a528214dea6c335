/*
 * Turns what a phone reports about its notification settings into a list of checks, each with a
 * verdict, texts and, where it failed, the settings page that helps. One builder per subject makes
 * its item, and androidChecks leaves out those that don't apply or can't be known. The list is
 * then judged in two ways: how many needed checks failed, and whether it is complete enough to
 * call the phone well. Nothing is kept between calls.
 */
import { t } from "../../foundation/i18n";
import { RINGING_CHANNEL } from "../../platform/callNoticeContract";
import type { NotificationHealth, SettingsPage } from "../../platform/notificationContract";
import { CALLS_CHANNEL, MESSAGES_CHANNEL } from "../kinds";

export interface CheckItem {
  /**
   * A list holds an id at most once, so it can serve as the key of a row.
   */
  id: "allowed" | "channels" | "restricted" | "ring-screen" | "battery";
  /** Whether a fault keeps messages or calls away. */
  weight: "needed" | "advice";
  ok: boolean;
  title: string;
  detail: string;
  fix?: Fix;
}

export interface Fix {
  label: string;
  page: SettingsPage;
  /**
   * Goes with the page "channel", to say which one to open.
   */
  channelId?: string;
}

/**
 * channelName knows these three. Another one added here needs a name there, or its bare id ends up
 * in the title.
 */
export const CHECKED_CHANNELS = [MESSAGES_CHANNEL, CALLS_CHANNEL, RINGING_CHANNEL];

/** From this level on, a call needs its owner's leave to fill the screen. */
const ASKS_FOR_RING_SCREEN = 34;

/** Their own battery savers put apps to sleep, whatever Android says. */
const STRICT_MAKERS: Record<string, string> = {
  ...{
    samsung: "Samsung",
    xiaomi: "Xiaomi",
    redmi: "Xiaomi",
    poco: "Xiaomi",
    huawei: "Huawei",
    honor: "Honor",
  },
  ...{ oppo: "OPPO", realme: "realme", oneplus: "OnePlus", vivo: "vivo", iqoo: "vivo", meizu: "Meizu" },
  ...{ asus: "ASUS", tecno: "TECNO", infinix: "Infinix", itel: "itel" },
};

/**
 * A check that is left out yields false, which the filter removes. Channels are skipped while
 * notifications are off altogether, so that one fault isn't counted twice. For
 * backgroundRestricted, null means unknown, while false is an answer and gives a passed check,
 * hence the comparison with null.
 */
export function androidChecks(health: NotificationHealth): CheckItem[] {
  return [
    allowed(health),
    health.notificationsOn && channels(health),
    health.backgroundRestricted !== null && restricted(health.backgroundRestricted),
    health.sdk >= ASKS_FOR_RING_SCREEN && ringScreen(health),
    battery(health),
  ].filter((item) => item !== false);
}

/**
 * A phone with notifications off and a merely optimized battery has two failed checks but one
 * problem, if its maker is not a strict one.
 */
export function problemsIn(checks: readonly CheckItem[]): number {
  return checks.filter(({ ok, weight }) => !ok && weight === "needed").length;
}

/** Not every phone tells whether it stops apps in the background. Then to find no fault proves nothing. */
export function isWholeCheckup(checks: readonly CheckItem[]): boolean {
  // Looks for the item, not its verdict: a failed background check makes the list whole as well.
  return checks.some(({ id }) => id === "restricted");
}

function allowed({ notificationsOn }: NotificationHealth): CheckItem {
  // Without the literal types, id and weight would widen to string and no longer fit CheckItem.
  const check = { id: "allowed", weight: "needed" } as const;
  return notificationsOn
    ? { ...check, ok: true, title: t("Notifications are on"), detail: t("Tolvex may show notifications.") }
    : {
        ...{ ...check, ok: false, title: t("Notifications are off") },
        detail: t("Nothing shows: no messages, no calls."),
        fix: { label: t("Turn on"), page: "notifications" },
      };
}

function channels({ channelsOff }: NotificationHealth): CheckItem {
  const check = { id: "channels", weight: "needed" } as const;
  if (channelsOff.length === 0) {
    const title = t("Messages and calls are on");
    return { ...check, ok: true, title, detail: t("Each kind of notification may show.") };
  }
  // map makes a new array, so pop leaves channelsOff as it was, and the early return above ensures
  // there is a last name. With messages and calls off, last is "Calls" and off keeps "Messages",
  // which gives "Messages and Calls are turned off". The fix opens the first channel only; the
  // next gets its turn in a later check.
  const off = channelsOff.map(channelName);
  const last = off.pop()!;
  return {
    ...{ ...check, ok: false },
    title:
      off.length === 0
        ? t("{names} is turned off", { names: last })
        : t("{names} are turned off", { names: t("{list} and {last}", { list: off.join(", "), last }) }),
    detail: t("Turned off in the phone’s settings for Tolvex, so those never show."),
    fix: { label: t("Turn on"), page: "channel", channelId: channelsOff[0] },
  };
}

function channelName(id: string): string {
  if (id === MESSAGES_CHANNEL) return t("Messages");
  if (id === RINGING_CHANNEL) return t("Incoming calls");
  return id === CALLS_CHANNEL ? t("Calls") : id;
}

/**
 * Takes a plain boolean, since androidChecks has already left out the unknown case.
 */
function restricted(isRestricted: boolean): CheckItem {
  const check = { id: "restricted", weight: "needed" } as const;
  return isRestricted
    ? {
        ...{ ...check, ok: false, title: t("Battery use is restricted") },
        detail: t(
          "Android stops Tolvex in the background: messages arrive late or not at all, and calls do not ring. Pick “Unrestricted” or “Optimized” under Battery.",
        ),
        fix: { label: t("Open Tolvex’s settings"), page: "app" },
      }
    : {
        ...{ ...check, ok: true, title: t("Tolvex may run in the background") },
        detail: t("Battery use is not restricted."),
      };
}

/**
 * Reached from sdk 34 on only, so what an older phone reports in ringScreenAllowed is ignored.
 */
function ringScreen({ ringScreenAllowed }: NotificationHealth): CheckItem {
  const check = { id: "ring-screen", weight: "needed" } as const;
  return ringScreenAllowed
    ? {
        ...{ ...check, ok: true, title: t("Calls ring on the lock screen") },
        detail: t("An incoming call fills the screen, even when the phone is locked."),
      }
    : {
        ...{ ...check, ok: false, title: t("Calls cannot fill the lock screen") },
        detail: t("Allow full-screen notifications, so a call rings over the lock screen."),
        fix: { label: t("Allow"), page: "ring-screen" },
      };
}

/**
 * The one check whose weight depends on the phone. With the same battery setting, "redmi" gets a
 * needed check that counts as a problem, "google" only advice.
 */
function battery({ batteryUnrestricted, manufacturer }: NotificationHealth): CheckItem {
  if (batteryUnrestricted) {
    const title = t("Battery: unrestricted");
    return {
      ...{ id: "battery", weight: "advice", ok: true, title },
      detail: t("Nothing holds Tolvex back to save battery."),
    };
  }
  const fix: Fix = { label: t("Let Tolvex run"), page: "battery" };
  // hasOwn keeps inherited names such as "constructor" from passing as a maker. The keys are lower
  // case and must match exactly: "Redmi" would not be found and would fall back to advice.
  const maker = Object.hasOwn(STRICT_MAKERS, manufacturer) ? STRICT_MAKERS[manufacturer] : null;
  return maker
    ? {
        ...{ id: "battery", weight: "needed", ok: false, fix },
        title: t("{maker} phones put apps to sleep", { maker }),
        detail: t(
          "Let Tolvex run unrestricted so messages and calls arrive while it is closed. It uses very little battery.",
        ),
      }
    : {
        ...{ id: "battery", weight: "advice", ok: false, fix },
        title: t("Battery: optimized"),
        detail: t("Fine on most phones. If messages arrive late, let Tolvex run unrestricted."),
      };
}
