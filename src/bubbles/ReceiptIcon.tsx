/*
 * Gives each state of a receipt its words and its icon, from two tables keyed by that state. Being
 * full records, they fail the type check when a state has no entry.
 */
import { t } from "../foundation/i18n";
import type { Color } from "../ui/colors";
import { Icon, type IconName } from "../ui/Icon";
import type { Receipt } from "./messageRow";

/** In the current language at each read. */
export const RECEIPT_LABEL: Readonly<Record<Receipt, string>> = {
  // A getter, since a plain value would be translated once, when the module loads, and keep that
  // language after a switch.
  get pending() {
    return t("Sending");
  },
  get failed() {
    return t("Not sent");
  },
  get sent() {
    return t("Sent");
  },
  get delivered() {
    return t("Delivered");
  },
  get read() {
    return t("Read");
  },
};

const ICONS: Readonly<Record<Receipt, { name: IconName; size: number }>> = {
  pending: { name: "time-outline", size: 13 },
  failed: { name: "alert-circle-outline", size: 13 },
  sent: { name: "checkmark", size: 14 },
  delivered: { name: "checkmark-done", size: 14 },
  read: { name: "checkmark-done-circle", size: 14 },
};

interface ReceiptIconProps {
  state: Receipt;
  color: Color;
  readColor: Color;
}

/**
 * Only "read" takes `readColor`; a failed message differs by its icon, not by colour.
 */
export function ReceiptIcon({ state, color, readColor }: ReceiptIconProps) {
  return <Icon {...ICONS[state]} color={state === "read" ? readColor : color} />;
}
