/*
 * Turns the typed texts into a registration or into messages by field, and puts a refusal by the
 * service into that same form. Both kinds of fault can thus be shown at the same fields.
 */
import { ApiError } from "../../foundation/api";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { RegisterRequest } from "../../model/account";
import { normalizeInviteCode } from "../../model/inviteCode";

/**
 * The schema and the type below share a name: one checks at run time, the other exists for the
 * compiler.
 */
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
    // A field may have several issues; `??=` keeps the first.
    for (const { path, message } of error.issues) faults[path[0] as keyof Registration] ??= message;
    return { faults };
  }
  if (!normalizeInviteCode(data.inviteCode)) {
    return { faults: { inviteCode: t("That does not look like an invite code (BV-XXXX-XXXX)") } };
  }
  // The code goes out as the schema leaves it; its normalized form served for the check alone.
  return { registration: data };
}

/** When the service refuses what stands in one of the fields. */
export function faultFrom(error: unknown): RegistrationFaults | null {
  if (!(error instanceof ApiError)) return null;
  if (error.code === "username_taken") return { username: errorMessage(error) };
  if (error.code === "invalid_invite") return { inviteCode: errorMessage(error) };
  return null;
}
