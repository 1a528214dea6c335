/*
 * A small HTTP server on this machine that stands in for the media service in tests. A POST stores
 * the body under a new id, and any other request is answered from the same map by the last part of
 * its path. Tests read the recorded headers and ids, or switch on a refusal that holds for every
 * request until it is ended.
 */
import { createServer, type IncomingHttpHeaders } from "node:http";
import type { AddressInfo } from "node:net";
import { uuidv7 } from "../../model/ids";

/** Keeps what is uploaded, and gives it back. */
export async function startBlobServer() {
  const blobs = new Map<string, Buffer>();
  const uploads: IncomingHttpHeaders[] = [];
  const downloads: string[] = [];
  let refusal: { status: number; body: string } | null = null;

  const server = createServer(async (request, response) => {
    const pieces: Buffer[] = [];
    // The body is read to its end even when a refusal follows.
    for await (const piece of request) pieces.push(piece);
    if (refusal) return void response.writeHead(refusal.status).end(refusal.body);
    if (request.method === "POST") {
      const id = uuidv7();
      blobs.set(id, Buffer.concat(pieces));
      uploads.push(request.headers);
      return void response.end(JSON.stringify({ id }));
    }
    const id = request.url?.split("/").at(-1) ?? "";
    // Noted before the lookup, so failed requests count too.
    downloads.push(id);
    const blob = blobs.get(id);
    response.writeHead(blob && request.headers.authorization ? 200 : 404).end(blob);
  });
  // Port 0 lets the system pick a free one, known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));

  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    blobs,
    uploads,
    downloads,
    /** From now on; null ends it. */
    refuse: (status: number | null, body = "") => {
      refusal = status === null ? null : { status, body };
    },
    close: () => {
      server.closeAllConnections();
      server.close();
    },
  };
}
