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

/** The query builder wraps some failures in errors of its own. */
export function isDiskFull(error: unknown): boolean {
  const cause = error instanceof Error ? (error.cause ?? error) : error;
  return cause instanceof DatabaseError && cause.failure === "full";
}
