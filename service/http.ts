/*
 * Reads request bodies and writes the answers of HTTP endpoints. A body is taken as raw bytes, up
 * to the limit that its endpoint names, or else parsed as JSON, and both ways go through the same
 * byte reader. Answers and refusals alike carry the CORS headers, and a refusal gets the status
 * that belongs to its code.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import { UPLOAD_HEADERS } from "../src/model/uploadHeaders";
import { type Endpoint, FileAnswer } from "./endpoint";
import { Failure, HTTP_STATUS } from "./failure";
import { MESSAGES } from "./messages";

/**
 * That is 8388608 bytes: a body of just this length still passes, and one byte more is refused.
 */
const MAX_JSON_BYTES = 8 * 1024 * 1024;

export const CORS_HEADERS = {
  "access-control-allow-origin": "*",
  "access-control-allow-methods": "GET, POST, PUT, PATCH, DELETE",
  "access-control-allow-headers": [
    "authorization",
    "content-type",
    "range",
    ...Object.values(UPLOAD_HEADERS),
  ].join(),
  "access-control-expose-headers": "content-range, content-length",
  "access-control-max-age": "86400",
};

export async function readBody(request: IncomingMessage, endpoint: Endpoint): Promise<unknown> {
  return endpoint.raw ? readBytes(request, endpoint.raw) : readJson(request);
}

export async function readJson(request: IncomingMessage): Promise<unknown> {
  const bytes = await readBytes(request, MAX_JSON_BYTES);
  // An empty body is no fault here; an endpoint with a schema decides whether undefined will do.
  if (bytes.length === 0) return undefined;
  try {
    return JSON.parse(bytes.toString("utf8"));
  } catch {
    throw new Failure("bad_request", MESSAGES.badJson);
  }
}

async function readBytes(request: IncomingMessage, maxBytes: number) {
  const pieces: Buffer[] = [];
  let length = 0;
  for await (const piece of request) {
    length += piece.length;
    // Later pieces are counted but dropped, so what is kept never exceeds the limit.
    if (length <= maxBytes) pieces.push(piece);
  }
  // Read to its end all the same: a request left half-read holds up the next one on its connection.
  if (length > maxBytes) throw new Failure("payload_too_large", MESSAGES.tooLarge);
  return Buffer.concat(pieces);
}

export function sendAnswer(response: ServerResponse, answer: unknown) {
  // A null answer does not end here: it is sent as JSON with 200.
  if (answer === undefined) {
    response.writeHead(204, CORS_HEADERS).end();
  } else if (answer instanceof FileAnswer) {
    response.writeHead(answer.status, { ...CORS_HEADERS, ...answer.headers }).end(answer.bytes);
  } else {
    response
      .writeHead(200, { ...CORS_HEADERS, "content-type": "application/json" })
      .end(JSON.stringify(answer));
  }
}

/**
 * JSON.stringify leaves out details when they are undefined.
 */
export function sendFailure(response: ServerResponse, { code, message, details }: Failure) {
  response
    .writeHead(HTTP_STATUS[code], { ...CORS_HEADERS, "content-type": "application/json" })
    .end(JSON.stringify({ error: { code, message, details } }));
}
