import type { z } from "zod";
import { Attachment, LinkPreview, Mention, MessageContent, type OpaqueContent } from "./content";
import { oneLine } from "./fileName";
import { isJsonObject } from "./json";
import { LIMITS } from "./limits";
import { text } from "./scalars";

/** Far more than any content has. SQLite reads no JSON beyond 1000 levels, and browsers fail to write 8000. */
const MAX_LEVELS = 32;

/**
 * A content as it may be kept. Whoever sealed it chose every member, so each that isn't what its kind declares goes,
 * and the views may trust the others. What no record here declares may be from a newer version, and stays.
 */
export function keepableContent(kind: string, { e2ee: _, ...content }: OpaqueContent): OpaqueContent {
  // Without `e2ee` it can't pass for an envelope, which would be forwarded as it is: in the clear.
  return kept(withoutDepths(content), RULES_OF.get(kind) ?? SHARED_RULES);
}

/** For a content that is kept as it came, since it can't be opened yet. */
export function withoutDepths<Content extends OpaqueContent>(content: Content): Content {
  const members = Object.entries(content).filter(([, member]) => isWithin(MAX_LEVELS, member));
  return Object.fromEntries(members) as Content;
}

/** Some phones can't even read it, nor anything that comes along with it. */
export function isNestedTooDeeply(content: object): boolean {
  return !isWithin(MAX_LEVELS + 1, content);
}

function isWithin(levels: number, value: unknown): boolean {
  if (typeof value !== "object" || value === null) return true;
  return levels > 0 && Object.values(value).every((member) => isWithin(levels - 1, member));
}

/** What is kept of a member; undefined drops it. */
type Rule = (value: unknown) => unknown;
type Rules = ReadonlyMap<string, Rule>;

function kept(record: Record<string, unknown>, rules: Rules): Record<string, unknown> {
  const members = Object.entries(record).map(([name, value]) => {
    const rule = rules.get(name);
    return [name, rule ? rule(value) : value];
  });
  return Object.fromEntries(members.filter(([, value]) => value !== undefined));
}

function rulesOf({ shape }: z.ZodObject): [string, Rule][] {
  return Object.entries(shape).map(([name, schema]) => [name, fitting(schema as z.ZodType)]);
}

function fitting(schema: z.ZodType): Rule {
  return (value) => (schema.safeParse(value).success ? value : undefined);
}

/** Loses what doesn't fit, and goes itself only when it can't do without that. */
function mended(schema: z.ZodObject, ...others: [string, Rule][]): Rule {
  const rules: Rules = new Map([...rulesOf(schema), ...others]);
  const whole = fitting(schema);
  return (value) => (isJsonObject(value) ? whole(kept(value, rules)) : undefined);
}

function listOf(rule: Rule, most: number): Rule {
  return (value) => {
    if (!Array.isArray(value)) return undefined;
    return value
      .slice(0, most)
      .map(rule)
      .filter((entry) => entry !== undefined);
  };
}

/** A few endless texts full of markers would keep their chat from opening. */
const words: Rule = (value) =>
  typeof value === "string" ? value.slice(0, LIMITS.MAX_TEXT_CHARS) : undefined;

const nothing: Rule = () => undefined;

const knownFile = mended(
  Attachment,
  ["name", (name) => (typeof name === "string" ? fitting(Attachment.shape.name)(oneLine(name)) : undefined)],
  // Ids end as paths on this phone: a file with one that could lead elsewhere goes as a whole.
  ["thumbBlobId", (id) => id],
  // Only the sender's own phone knows these.
  ["localUri", nothing],
  ["localThumbUri", nothing],
);
const file: Rule = (value) => {
  if (!isJsonObject(value)) return undefined;
  const size = Attachment.shape.size.safeParse(value.size).data ?? 0;
  return knownFile({ ...value, size });
};

/** The app sends it for links of any length. */
const page = LinkPreview.extend({ url: text(1, LIMITS.MAX_TEXT_CHARS) });

/** Some views read these without a look at the kind, which may also be a newer version's. */
const SHARED_RULES: Rules = new Map([
  ["text", (value) => words(value) || undefined],
  ["caption", words],
  ["mentions", listOf(fitting(Mention), LIMITS.MAX_MENTIONS)],
  ["preview", mended(page, ["image", file])],
  ["attachments", listOf(file, LIMITS.MAX_ATTACHMENTS_PER_MESSAGE)],
]);

const RULES_OF: ReadonlyMap<string, Rules> = new Map(
  MessageContent.options.map((record) => {
    const kind = record.shape.type.value;
    const rules = new Map([...rulesOf(record), ...SHARED_RULES]);
    // Only photos come as albums.
    if (kind !== "image") rules.set("attachments", listOf(file, 1));
    return [kind, rules];
  }),
);
