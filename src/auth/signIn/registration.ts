import { ApiError } from "../../foundation/api";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { RegisterRequest } from "../../model/account";
import { formatInviteCode, normalizeInviteCode } from "../../model/inviteCode";
import { useAuthStore } from "../authStore";

const Registration = RegisterRequest.omit({ device: true });

export type Registration = Omit<RegisterRequest, "device">;
export type RegistrationFaults = Partial<Record<keyof Registration, string>>;

/** What to send for the texts as typed, or the first fault of each field. */
export function checkRegistration(
  typed: Registration,
): { registration: Registration } | { faults: RegistrationFaults } {
  const { success, data, error } = Registration.safeParse(typed);
  if (!success) {
    const faults: RegistrationFaults = {};
    for (const { path, message } of error.issues) faults[path[0] as keyof Registration] ??= message;
    return { faults };
  }
  if (!normalizeInviteCode(data.inviteCode)) {
    return { faults: { inviteCode: t("That does not look like an invite code (BV-XXXX-XXXX)") } };
  }
  return { registration: data };
}

/**
 * Makes the account and signs in. When the answer gets lost on the way, the next try finds its own name taken and the
 * invite used up, and so does a network library that repeats the request by itself. Whoever knows the password is in.
 */
export async function createAccount(registration: Registration) {
  const { username, password } = registration;
  const { register, login } = useAuthStore.getState();
  try {
    await register(registration);
  } catch (error) {
    if (!faultFrom(error)) throw error;
    await login({ username, password }).catch((failure) => {
      throw failure instanceof ApiError && failure.code !== "network" ? error : failure;
    });
  }
}

/** When the service refuses what stands in one of the fields. */
export function faultFrom(error: unknown): RegistrationFaults | null {
  if (!(error instanceof ApiError)) return null;
  if (error.code === "username_taken") return { username: errorMessage(error) };
  if (error.code === "invalid_invite") return { inviteCode: errorMessage(error) };
  return null;
}

/** For the field, from whatever a link carried; empty when that is no code. */
export function inviteCodeFrom(carried: string | undefined): string {
  const code = carried && normalizeInviteCode(carried);
  return code ? formatInviteCode(code) : "";
}
