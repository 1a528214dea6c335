import { msg } from "./i18n";

/**
 * The answer, if it has the named field. A proxy or a captive portal may speak in the service's place, with a page or
 * a record of its own, and call that a success.
 */
export function ourAnswer<Answer extends object>(answer: Answer | undefined, field: keyof Answer): Answer {
  if (answer?.[field] !== undefined) return answer;
  throw new Error(msg("That address did not answer like a Tolvex server"));
}
