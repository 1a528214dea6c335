import type { SQLiteTable } from "drizzle-orm/sqlite-core";
import type * as chats from "./schema/chats";
import type * as encryption from "./schema/encryption";
import type * as places from "./schema/places";
import type * as queues from "./schema/queues";

type Schema = typeof chats & typeof encryption & typeof places & typeof queues;

/** As they stand in the database, and in what it tells of changes. */
export type TableName = {
  [Name in keyof Schema]: Schema[Name] extends SQLiteTable<infer Table> ? Table["name"] : never;
}[keyof Schema];
