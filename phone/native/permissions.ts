import type { AppRun } from "../machine/AppRun";

export type Permission = "granted" | "refused once" | "refused for good";

/** The two functions that libraries of Expo have for each: what is known, and asking the person. */
export function permission({ phone }: AppRun, name: string) {
  const known = () => {
    const state = phone.permissions.get(name);
    const status = state === undefined ? "undetermined" : state === "granted" ? "granted" : "denied";
    return {
      status,
      granted: state === "granted",
      canAskAgain: state !== "refused for good",
      expires: "never",
    };
  };
  const request = async () => {
    const before = phone.permissions.get(name);
    if (before === "granted" || before === "refused for good") return known(); // Android doesn't ask again
    const isAllowed = await phone.ask(name);
    const refusal = before ? "refused for good" : "refused once";
    phone.permissions.set(name, isAllowed ? "granted" : refusal);
    return known();
  };
  return { known, request };
}
