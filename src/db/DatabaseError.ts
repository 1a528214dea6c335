/** What every call on the database throws; `handle.ts` sorts the failures. */
export class DatabaseError extends Error {
  override readonly name = "DatabaseError";

  constructor(
    /** "full" and "damaged" concern the whole app; "other" is the business of whoever ran the statement. */
    readonly failure: "full" | "damaged" | "other",
    message: string,
  ) {
    super(message);
  }
}
