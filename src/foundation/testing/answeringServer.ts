import { createServer } from "node:http";
import type { AddressInfo } from "node:net";

export interface SeenRequest {
  method?: string;
  path?: string;
  authorization?: string;
  body: unknown;
}

export interface GivenAnswer {
  status: number;
  /** A text goes out as it is, anything else as JSON. */
  body?: unknown;
  /** From then on nothing more comes, but the connection stays. */
  stops?: "before its answer" | "within its answer";
}

/** A server on this machine that notes each request and gives the next of the answers, in the end the last one again. */
export async function startAnsweringServer() {
  const seen: SeenRequest[] = [];
  let answers: GivenAnswer[] = [{ status: 204 }];
  const server = createServer(async (request, response) => {
    let text = "";
    for await (const chunk of request) text += chunk;
    const { method, url: path, headers } = request;
    seen.push({
      method,
      path,
      authorization: headers.authorization,
      body: text ? JSON.parse(text) : undefined,
    });
    const { status, body, stops } = answers.length > 1 ? answers.shift()! : answers[0];
    if (stops === "before its answer") return;
    const answer = typeof body === "string" ? body : JSON.stringify(body);
    response.writeHead(status);
    if (stops) response.write(answer.slice(0, 1));
    else response.end(answer);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));

  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    seen,
    answer: (...next: GivenAnswer[]) => {
      seen.length = 0;
      answers = next;
    },
    close: () => {
      server.closeAllConnections();
      server.close();
    },
  };
}
