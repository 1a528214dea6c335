import { LIMITS } from "../../../model/limits";

const MOST = LIMITS.MAX_GAME_OPTIONS;

/** What stands in the fields, as the wheel takes it: each once, and no blanks. */
export function distinctChoices(fields: readonly string[]): string[] {
  return [...new Set(fields.map((field) => field.trim()).filter(Boolean))];
}

/** In the first blank field, or in one more; unchanged when there is no room. */
export function withIdea(fields: readonly string[], idea: string): string[] {
  const blank = fields.findIndex((field) => field.trim() === "");
  if (blank >= 0) return fields.with(blank, idea);
  return fields.length < MOST ? [...fields, idea] : [...fields];
}

/** Takes the person out of the draw or puts them in, while there is room. */
export function withOrWithout(draw: readonly string[], userId: string): string[] {
  if (draw.includes(userId)) return draw.filter((id) => id !== userId);
  return draw.length < MOST ? [...draw, userId] : [...draw];
}
