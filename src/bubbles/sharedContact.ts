import type { User } from "../db/peopleQueries";
import { SharedContact } from "../model/content";
import { isJsonObject } from "../model/json";

/** A text that names somebody. The same words in every language: other versions of the app show them as they are. */
export function contactContent({ id, username, displayName }: Pick<User, "id" | "username" | "displayName">) {
  return {
    type: "text",
    text: `👤 ${displayName} · @${username}`,
    contact: { userId: id, username, displayName } satisfies SharedContact,
  };
}

export function contactOf(content: unknown): SharedContact | null {
  if (!isJsonObject(content) || content.contact === undefined) return null;
  return SharedContact.safeParse(content.contact).data ?? null;
}
