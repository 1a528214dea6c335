import { and, eq, isNull, ne } from "drizzle-orm";
import { db } from "../../db/connection";
import { messages } from "../../db/schema/chats";
import { errorMessage } from "../../foundation/errorMessage";
import { tn } from "../../foundation/i18n";
import { tell } from "../../ui/ask";
import { useAuthStore } from "../authStore";

/** On this device, once the user is sure of it. */
export async function signOutHere() {
  try {
    await useAuthStore.getState().logout();
  } catch (error) {
    void tell(errorMessage(error)); // still signed in
  }
}

/** For the question before it: adds what would go for good, since only this phone has it. */
export function withUnsent(question: string): string {
  const isShown = and(isNull(messages.deletedAt), eq(messages.hiddenLocally, false));
  const isLost = and(ne(messages.status, "sent"), isShown);
  const unsent = db.select({ id: messages.id }).from(messages).where(isLost).all();
  if (unsent.length === 0) return question;
  const warning = tn(
    unsent.length,
    "1 message hasn't been sent yet and would be lost.",
    "{count} messages haven't been sent yet and would be lost.",
  );
  return `${warning}\n\n${question}`;
}
