import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import { resolve } from "node:path";
import { type WebSocket, WebSocketServer } from "ws";
import { setRandomBytes } from "../src/model/ids";
import { allowPlaying } from "./accounts/invites";
import { setPasswordCost } from "./accounts/passwords";
import { proxyPage, proxySocket } from "./devPages";
import { notFound } from "./failure";
import { CORS_HEADERS, readBody, readJson, sendAnswer, sendFailure } from "./http";
import { gifFolder } from "./media/gifs";
import { sendPage } from "./pages";
import { RoomServer } from "./room/RoomServer";
import { asFailure, findEndpoint, Service } from "./Service";
import type { RoomSettings } from "./settings";
import { Store } from "./store";
import { TestControls } from "./testControls";

type ServiceOptions = {
  port: number;
  host?: string;
  /** Null keeps everything in memory. */
  dataDir: string | null;
  /** Opens the test controls. */
  test?: boolean;
  /** The folder of the browser build, or the address of a development server that has it. */
  pages?: string;
  /** A LiveKit server for the media of calls, in place of this service's own room. */
  room?: RoomSettings;
  /** The play code needs no invite, so it is for services that only this machine reaches. */
  allowsPlaying?: boolean;
};

const SILENCE_MS = 90_000;
/** A request on a connection that is just being closed for idleness gets lost, and few clients send it again. */
const IDLE_MS = 120_000;
/** How long an app may take to answer that its socket closes. */
const GOODBYE_MS = 500;
/** Longer ones would fire at once. */
const LONGEST_TIMER_MS = 2 ** 31 - 1;

const PLAIN_PAGES: Record<string, { status: number; type: string; text: string }> = {
  "/app-versions.json": { status: 200, type: "application/json", text: "{}" },
  "/download/android": { status: 404, type: "text/plain", text: "This service offers no download.\n" },
  "/privacy": {
    status: 200,
    type: "text/plain",
    text: "Messages stay on this machine, sealed for their readers.\n",
  },
  "/terms": { status: 200, type: "text/plain", text: "This service is for trying the app on one machine.\n" },
};

/** The service behind HTTP and sockets. */
export async function createService(options: ServiceOptions) {
  setRandomBytes((count) => new Uint8Array(randomBytes(count)));
  if (options.test) setPasswordCost(2);

  const store = new Store(options.dataDir);
  const service = new Service(store, Date.now);
  if (options.dataDir) service.settings.gifs = gifFolder(options.dataDir);
  const rooms = options.room ? null : new RoomServer(service);
  if (options.room) service.settings.room = options.room;
  service.calls.rooms = rooms;
  const controls = options.test ? new TestControls(service) : null;
  if (options.allowsPlaying) service.change(allowPlaying);

  let alarm: ReturnType<typeof setTimeout> | undefined;
  service.onChange = () => {
    clearTimeout(alarm);
    const due = service.nextDue();
    if (due === null) return;
    const wait = Math.min(Math.max(due - service.now(), 0), LONGEST_TIMER_MS);
    alarm = setTimeout(() => service.runDue(), wait);
  };
  service.runDue(); // what came due while the service was not running

  const server = createServer((request, response) => {
    answer(request, response).catch((error) => {
      request.resume(); // a body left unread would hold up the connection's next request
      sendFailure(response, asFailure(error));
    });
  });
  server.keepAliveTimeout = IDLE_MS;
  const sockets = new WebSocketServer({ noServer: true });

  async function answer(request: IncomingMessage, response: ServerResponse) {
    const url = new URL(request.url ?? "/", "http://service");
    if (request.method === "OPTIONS") return void response.writeHead(204, CORS_HEADERS).end();
    if (controls && url.pathname.startsWith("/test/")) {
      const { pathname } = url;
      const body = await readJson(request);
      return sendAnswer(
        response,
        controls.run(pathname.slice("/test/".length), body === undefined ? {} : body),
      );
    }
    if (rooms && isForRoom(url)) return void rooms.answer(request, response);
    if (url.pathname.startsWith("/v1/")) return answerApi(request, response, url);
    const plain = PLAIN_PAGES[url.pathname];
    if (plain) return void response.writeHead(plain.status, { "content-type": plain.type }).end(plain.text);
    if (options.pages?.startsWith("http")) return proxyPage(options.pages, request, response);
    await sendPage(request, response, resolve(options.pages ?? "dist"), decodeURIComponent(url.pathname));
  }

  async function answerApi(request: IncomingMessage, response: ServerResponse, url: URL) {
    const found = findEndpoint(request.method ?? "GET", url.pathname.slice("/v1".length));
    if (!found) {
      console.warn(`${request.method} ${url.pathname} is not built yet`);
      throw notFound();
    }
    const { endpoint, path } = found;
    const token = request.headers.authorization?.replace(/^Bearer /, "");
    if (!endpoint.isOpen) service.signedInDevice(token); // before a large body is read
    const body = await readBody(request, endpoint);
    const outcome = await controls?.misfortunes.before(endpoint.route);
    const headers = request.headers as Record<string, string | undefined>;
    const result = service.answer(endpoint, token, {
      path,
      query: Object.fromEntries(url.searchParams),
      headers,
      body,
    });
    if (outcome === "lose") response.destroy();
    else sendAnswer(response, outcome === "empty" ? undefined : result);
  }

  server.on("upgrade", (request, socket, head) => {
    const url = new URL(request.url ?? "/", "http://service");
    if (rooms && isForRoom(url)) return void rooms.upgrade(request, socket, head);
    if (url.pathname !== "/v1/ws") {
      if (options.pages?.startsWith("http")) proxySocket(options.pages, request, socket, head);
      else socket.destroy();
      return;
    }
    try {
      const token = request.headers.authorization?.replace(/^Bearer /, "");
      const asker = service.admit({ token, ticket: url.searchParams.get("ticket") });
      controls?.misfortunes.admit(asker);
      sockets.handleUpgrade(request, socket, head, (webSocket) => {
        const link = {
          send: (text: string) => webSocket.send(text),
          close: (code: number, reason: string) => webSocket.close(code, reason),
        };
        const connection = service.connect(asker, controls?.misfortunes.around(asker, link) ?? link);
        const awaitFrame = () => setTimeout(() => webSocket.terminate(), SILENCE_MS);
        let silence = awaitFrame();
        webSocket.on("message", (data) => {
          clearTimeout(silence);
          silence = awaitFrame();
          const text = data.toString();
          if (controls) controls.receive(connection, text);
          else service.receive(connection, text);
        });
        webSocket.on("error", () => webSocket.terminate());
        webSocket.on("close", () => {
          clearTimeout(silence);
          service.disconnect(connection);
        });
      });
    } catch {
      socket.end("HTTP/1.1 401 Unauthorized\r\nConnection: close\r\n\r\n");
    }
  });

  const port = await listen(server, options.port, options.host ?? "127.0.0.1");
  return {
    url: `http://localhost:${port}`,
    service,
    controls,
    async close() {
      rooms?.close();
      service.connections.closeAll(1001, "The service is closing");
      // Each still has its person's last presence to write down.
      await Promise.all([...sockets.clients].map(whenClosed));
      server.closeAllConnections();
      await new Promise((done) => server.close(done));
      service.onChange = undefined;
      clearTimeout(alarm);
      store.close();
    },
  };
}

function isForRoom({ pathname }: URL): boolean {
  return pathname === "/rtc" || pathname.startsWith("/rtc/");
}

async function whenClosed(socket: WebSocket) {
  const patience = setTimeout(() => socket.terminate(), GOODBYE_MS);
  await once(socket, "close");
  clearTimeout(patience);
}

function listen(server: ReturnType<typeof createServer>, port: number, host: string) {
  return new Promise<number>((done, fail) => {
    server.once("error", fail);
    server.listen(port, host, () => {
      const address = server.address();
      done(typeof address === "object" && address ? address.port : port);
    });
  });
}
