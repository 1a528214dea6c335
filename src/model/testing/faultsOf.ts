import type { z } from "zod";

/** What a schema says against a value: "path: message" for each fault, nothing when it passes. */
export function faultsOf(schema: z.ZodType, value: unknown): string[] {
  const issues = schema.safeParse(value).error?.issues ?? [];
  return issues.map(({ path, message }) => (path.length ? `${path.join(".")}: ${message}` : message));
}
