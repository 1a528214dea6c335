import { request as ask, type IncomingMessage, type ServerResponse } from "node:http";
import { connect } from "node:net";
import type { Duplex } from "node:stream";
import { PAGE_HEADERS } from "./pages";

// The development server can't send the headers that the page needs, so it stands behind the service.

export function proxyPage(origin: string, request: IncomingMessage, response: ServerResponse) {
  const { hostname, port, host } = new URL(origin);
  // It refuses requests from other origins than its own, such as those for fonts.
  const headers = { ...request.headers, host, origin };
  const forward = ask({ hostname, port, method: request.method, path: request.url, headers }, (answer) => {
    response.writeHead(answer.statusCode ?? 502, { ...answer.headers, ...PAGE_HEADERS });
    answer.pipe(response);
  });
  forward.on("error", () => {
    response
      .writeHead(502, { "content-type": "text/plain" })
      .end("The development server does not answer yet.\n");
  });
  request.pipe(forward);
}

export function proxySocket(origin: string, request: IncomingMessage, socket: Duplex, head: Buffer) {
  const { hostname, port, host } = new URL(origin);
  const forward = connect(Number(port), hostname, () => {
    const headers = Object.entries({ ...request.headers, host, origin }).map(
      ([name, value]) => `${name}: ${value}`,
    );
    forward.write(`GET ${request.url} HTTP/1.1\r\n${headers.join("\r\n")}\r\n\r\n`);
    forward.write(head);
    forward.pipe(socket).pipe(forward);
  });
  forward.on("error", () => socket.destroy());
  socket.on("error", () => forward.destroy());
}
