import { customType } from "drizzle-orm/sqlite-core";
import { DatabaseError } from "../DatabaseError";

/**
 * A column of JSON texts. Only this app writes them, so one that can't be read means that the file is damaged. Where
 * one row can do without, `instead` is read in its place: else a single bad message would take all chats along.
 */
export function json(name: string, instead?: string) {
  const column = customType<{ data: unknown; driverData: string }>({
    dataType: () => "text",
    toDriver: (value) => JSON.stringify(value),
    fromDriver(text) {
      try {
        return JSON.parse(text);
      } catch {
        if (instead !== undefined) return JSON.parse(instead);
        throw new DatabaseError("damaged", "A stored text is damaged"); // without the text, which somebody wrote
      }
    },
  });
  return column(name);
}
