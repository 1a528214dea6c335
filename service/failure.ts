import type { z } from "zod";
import type { ErrorCode } from "../src/model/enumerations";
import { MESSAGES } from "./messages";

/** A refusal that the caller is told of; every other error is a fault of the service. */
export class Failure extends Error {
  constructor(
    readonly code: ErrorCode,
    message: string,
    readonly details?: unknown,
  ) {
    super(message);
  }
}

export const HTTP_STATUS: Record<ErrorCode, number> = {
  bad_request: 400,
  invalid_invite: 400,
  unauthorized: 401,
  forbidden: 403,
  not_found: 404,
  conflict: 409,
  username_taken: 409,
  payload_too_large: 413,
  upgrade_required: 426,
  rate_limited: 429,
  internal: 500,
  not_configured: 503,
};

export function notFound(): Failure {
  return new Failure("not_found", MESSAGES.notFound);
}

/** The record as its schema reads it. People see the first fault's text. */
export function checked<Schema extends z.ZodType>(schema: Schema, value: unknown): z.output<Schema> {
  const result = schema.safeParse(value);
  if (result.success) return result.data;
  const { issues } = result.error;
  throw new Failure("bad_request", issues[0].message, issues);
}
