import { z } from "zod";

/** An ISO 8601 date-time with its time zone. Seconds may be missing, which zod's own check refuses. */
export const IsoDate = z
  .string()
  .regex(
    /^\d{4}-(?:0[1-9]|1[0-2])-(?:0[1-9]|[12]\d|3[01])T(?:[01]\d|2[0-3]):[0-5]\d(?::[0-5]\d(?:\.\d+)?)?(?:Z|[+-](?:[01]\d|2[0-3]):[0-5]\d)$/,
    "Not a date and time with a time zone",
  );
export type IsoDate = z.infer<typeof IsoDate>;

export const Uuid = z.uuid();
export type Uuid = z.infer<typeof Uuid>;

/** Text of `min` to `max` UTF-16 units. */
export function text(min: number, max: number) {
  return z.string().check(units(min, max));
}

export function textUpTo(max: number) {
  return text(0, max);
}

/** The same as `text`, counted after white space at both ends is gone. */
export function trimmedText(min: number, max: number) {
  return z.string().trim().check(units(min, max));
}

/** Keys, nonces, ciphertexts and signatures travel like this, unpadded. */
export function base64UrlText(min: number, max: number) {
  return text(min, max).regex(/^[A-Za-z0-9_-]*$/, "Not base64url text");
}

/**
 * The bounds themselves, for texts that are changed in other ways first. zod's own `min` and `max` count
 * an emoji as one; inputs, databases and the service count two. People read these messages at sign-up.
 */
export function units(min: number, max: number) {
  return z.check<string>(({ value, issues }) => {
    // `continue`: conditions over the whole record are still tested, so all faults show at once.
    if (value.length < min) {
      const message = min === 1 ? "This cannot be empty" : `Use at least ${min} characters`;
      issues.push({
        code: "too_small",
        origin: "string",
        minimum: min,
        input: value,
        message,
        continue: true,
      });
    } else if (value.length > max) {
      const message = `Use at most ${max} characters`;
      issues.push({ code: "too_big", origin: "string", maximum: max, input: value, message, continue: true });
    }
  });
}
