import { createReadStream, existsSync, statSync } from "node:fs";
import type { IncomingMessage, ServerResponse } from "node:http";
import { extname, join, normalize, sep } from "node:path";
import { UPLOAD_HEADERS } from "../src/model/uploadHeaders";
import { type Endpoint, FileAnswer } from "./endpoint";
import { Failure, HTTP_STATUS } from "./failure";
import { MESSAGES } from "./messages";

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

const TYPES: Record<string, string> = {
  ".css": "text/css",
  ".html": "text/html; charset=utf-8",
  ".ico": "image/x-icon",
  ".js": "text/javascript",
  ".json": "application/json",
  ".mjs": "text/javascript",
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".ttf": "font/ttf",
  ".wasm": "application/wasm",
  ".wav": "audio/wav",
  ".webp": "image/webp",
};

export async function readBody(request: IncomingMessage, endpoint: Endpoint): Promise<unknown> {
  return endpoint.raw ? readBytes(request, endpoint.raw) : readJson(request);
}

export async function readJson(request: IncomingMessage): Promise<unknown> {
  const bytes = await readBytes(request, MAX_JSON_BYTES);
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
    if (length <= maxBytes) pieces.push(piece);
  }
  // Read to its end all the same: a request left half-read holds up the next one on its connection.
  if (length > maxBytes) throw new Failure("payload_too_large", MESSAGES.tooLarge);
  return Buffer.concat(pieces);
}

export function sendAnswer(response: ServerResponse, answer: unknown) {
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

export function sendFailure(response: ServerResponse, { code, message, details }: Failure) {
  response
    .writeHead(HTTP_STATUS[code], { ...CORS_HEADERS, "content-type": "application/json" })
    .end(JSON.stringify({ error: { code, message, details } }));
}

// Without these two the page gets no shared memory, and SQLite cannot be called synchronously.
export const PAGE_HEADERS = {
  "cross-origin-opener-policy": "same-origin",
  "cross-origin-embedder-policy": "credentialless",
};

/** The browser build. Every address that names no file is one of the app's own screens. */
export function sendPage(response: ServerResponse, folder: string, path: string) {
  const wanted = normalize(join(folder, path));
  const isFile = wanted.startsWith(folder + sep) && existsSync(wanted) && statSync(wanted).isFile();
  const file = isFile ? wanted : join(folder, "index.html");
  if (!existsSync(file)) {
    response
      .writeHead(404, { "content-type": "text/plain" })
      .end("The browser app is not built. Run: npm start\n");
    return;
  }
  // Names of built files carry a hash of their contents.
  const isLasting = /-[0-9a-f]{32}\.|\.[0-9a-f]{32}\./.test(file);
  response.writeHead(200, {
    "content-type": TYPES[extname(file)] ?? "application/octet-stream",
    "cache-control": isLasting ? "public, max-age=31536000, immutable" : "no-cache",
    ...PAGE_HEADERS,
  });
  createReadStream(file).pipe(response);
}
