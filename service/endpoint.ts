import type { z } from "zod";
import type { Asker, Change } from "./Change";
import { checked } from "./failure";

export type Question<Body> = {
  /** The parts of the path that the route names in braces. */
  path: Record<string, string>;
  query: Record<string, string>;
  headers: Record<string, string | undefined>;
  body: Body;
};

/** An answer that is not a JSON record. */
export class FileAnswer {
  constructor(
    readonly bytes: Uint8Array,
    readonly headers: Record<string, string>,
    readonly status = 200,
  ) {}
}

/** `raw` takes the bytes of the request as they are, up to so many. */
export type Endpoint = {
  /** "GET /invites/{id}" */
  route: string;
  raw?: number;
  answer: (change: Change, asker: Asker | null, question: Question<unknown>) => unknown;
  isOpen: boolean;
};

type Answer<Body, Who> = (change: Change, asker: Who, question: Question<Body>) => unknown;

/** Answers without a token. */
export function open<Schema extends z.ZodType>(
  route: string,
  schema: Schema | null,
  answer: Answer<z.output<Schema>, null>,
): Endpoint {
  return {
    route,
    isOpen: true,
    answer: (change, _asker, question) => answer(change, null, read(schema, question)),
  };
}

/** Answers a signed-in device. Nothing returned: 204. */
export function signedIn<Schema extends z.ZodType>(
  route: string,
  schema: Schema | null,
  answer: Answer<z.output<Schema>, Asker>,
): Endpoint {
  return {
    route,
    isOpen: false,
    answer: (change, asker, question) => answer(change, asker!, read(schema, question)),
  };
}

/** Takes a file as it is sent. */
export function upload(route: string, maxBytes: number, answer: Answer<Uint8Array, Asker>): Endpoint {
  return {
    route,
    raw: maxBytes,
    isOpen: false,
    answer: (change, asker, question) => answer(change, asker!, question as Question<Uint8Array>),
  };
}

function read<Schema extends z.ZodType>(schema: Schema | null, question: Question<unknown>) {
  const body = schema ? checked(schema, question.body) : undefined;
  return { ...question, body: body as z.output<Schema> };
}
