import { customType } from "drizzle-orm/sqlite-core";
import { DatabaseError } from "../DatabaseError";

/** A column of JSON texts. Only this app writes them, so one that can't be read means that the file is damaged. */
export const json = customType<{ data: unknown; driverData: string }>({
  dataType: () => "text",
  toDriver: (value) => JSON.stringify(value),
  fromDriver(text) {
    try {
      return JSON.parse(text);
    } catch {
      throw new DatabaseError("damaged", "A stored text is damaged"); // without the text, which somebody wrote
    }
  },
});
