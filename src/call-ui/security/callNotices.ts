import { t } from "../../foundation/i18n";
import { device } from "../../platform/device";

/** In an encrypted call, somebody sends as if it weren't one. */
export function exposedNotice(name: string): string {
  return t("Not end-to-end encrypted: {name}'s audio or video is not encrypted", { name });
}

/** Why a call isn't encrypted: who has to do something about it. */
export function plainCallNotice(
  waitingFor: readonly string[],
  meId: string,
  firstNameOf: (userId: string) => string,
): string {
  const others = waitingFor.filter((id) => id !== meId);
  if (others.length === 0) {
    if (waitingFor.length === 0) return t("Not end-to-end encrypted");
    return device.platform === "web"
      ? t("Not end-to-end encrypted: set up encryption on this computer")
      : t("Not end-to-end encrypted: set up encryption on this phone");
  }
  const first = others.map(firstNameOf);
  const names =
    first.length <= 2
      ? first.join(t(" and "))
      : t("{value} and {value2} more", { value: first.slice(0, 2).join(", "), value2: first.length - 2 });
  return others.length === 1
    ? t("Not end-to-end encrypted: {names} needs to update Tolvex", { names })
    : t("Not end-to-end encrypted: {names} need to update Tolvex", { names });
}
