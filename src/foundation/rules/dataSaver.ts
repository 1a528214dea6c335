/*
 * Decides whether a call saves data, from the user's choice, the connection and the switch in the
 * call, and words the choices for display in the current language.
 */
import { t } from "../i18n";

export const CALL_DATA_SAVER_CHOICES = ["off", "mobile", "always"] as const;
export type CallDataSaver = (typeof CALL_DATA_SAVER_CHOICES)[number];

export function isCallDataSaver(value: unknown): value is CallDataSaver {
  return CALL_DATA_SAVER_CHOICES.some((choice) => choice === value);
}

export function callDataSaverLabel(choice: CallDataSaver): string {
  switch (choice) {
    case "off":
      return t("Never");
    case "mobile":
      return t("On mobile data");
    case "always":
      return t("Always");
  }
}

/** `override` is the switch in the running call; null while nobody touched it. */
export function dataSaverOn(choice: CallDataSaver, onMobileData: boolean, override: boolean | null): boolean {
  // `??` lets a false from the switch win even over "always"; `||` would ignore it.
  return override ?? (choice === "always" || (choice === "mobile" && onMobileData));
}
