import { beforeEach, expect, test } from "vitest";
import { nested, readJsonAsPhonesDo } from "../foundation/testing/phoneJson";
import type { SocketEvents } from "../platform/contracts";
import { settled, TestClock } from "./testing/TestClock";
import { SocketTransport, type TransportOptions } from "./transport";

const CHAT = "01900000-0000-7000-8000-000000000001";
const TIME = "2026-01-01T00:00:00.000Z";

let clock: TestClock;
let sockets: TestSocket[];

class TestSocket {
  readonly sent: { type: string; ref?: string }[] = [];
  isClosed = false;

  constructor(
    readonly url: string,
    readonly headers: Record<string, string>,
    readonly events: SocketEvents,
  ) {}

  send(text: string) {
    this.sent.push(JSON.parse(text));
  }

  close() {
    this.isClosed = true;
  }

  receive(frame: unknown) {
    this.events.onMessage(JSON.stringify(frame));
  }
}

beforeEach(() => {
  clock = new TestClock();
  sockets = [];
});

function transportWith(options: Partial<TransportOptions> = {}) {
  return new SocketTransport({
    url: () => "wss://service/v1/ws",
    token: "secret",
    clock,
    openSocket: (url, headers, events) => {
      const socket = new TestSocket(url, headers, events);
      sockets.push(socket);
      return socket;
    },
    ...options,
  });
}

function openTransport(options?: Partial<TransportOptions>) {
  const transport = transportWith(options);
  transport.connect();
  sockets[0].events.onOpen();
  return transport;
}

/** How a request ended: its error's code and text, or "ok". */
function outcome(request: Promise<unknown>) {
  return request.then(
    () => "ok",
    (error) => `${error.code}: ${error.message}`,
  );
}

test("lets itself in with the token, or with a ticket where sockets carry none", async () => {
  transportWith().connect();
  transportWith({ ticket: async () => "a&b" }).connect();
  await settled();
  expect(sockets.map(({ url, headers }) => ({ url, headers }))).toEqual([
    { url: "wss://service/v1/ws", headers: { authorization: "Bearer secret" } },
    { url: "wss://service/v1/ws?ticket=a%26b", headers: {} },
  ]);
});

test("asks for its address at each connection", async () => {
  const addresses = ["wss://unreadable.invalid", "wss://service"];
  transportWith({ url: () => addresses.shift()! }).connect();
  sockets[0].events.onClose();
  await clock.advance(1000);
  expect(sockets.map(({ url }) => url)).toEqual(["wss://unreadable.invalid", "wss://service"]);
});

test("a connection that is taken but never answered is given up", async () => {
  transportWith().connect();
  await clock.advance(19_999);
  expect(sockets[0].isClosed).toBe(false);
  await clock.advance(1001);
  expect([sockets[0].isClosed, sockets.length]).toEqual([true, 2]);
});

test("a ticket that comes after the end opens nothing", async () => {
  const transport = transportWith({ ticket: async () => "late" });
  transport.connect();
  transport.close();
  await settled();
  expect(sockets).toEqual([]);
});

test.each([
  [false, [750, 1500, 3000, 6000, 12_000, 22_500, 22_500]],
  [true, [750, 1500, 2250, 2250, 2250, 2250, 2250]],
])("comes back ever more slowly until a socket opens; in a call: %s", async (isInCall, expected) => {
  transportWith({ isUrgent: () => isInCall }).connect();
  const waits: number[] = [];
  for (let failure = 0; failure < 7; failure++) {
    sockets[failure].events.onClose();
    const closedAt = clock.now();
    while (sockets.length === failure + 1) await clock.advance(250);
    waits.push(clock.now() - closedAt);
  }
  expect(waits).toEqual(expected);

  sockets[7].events.onOpen();
  sockets[7].events.onClose();
  await clock.advance(750);
  expect(sockets).toHaveLength(9);
});

test("doubts the token after three refused openings, once a minute at most", async () => {
  const doubtedAfter: number[] = [];
  transportWith({ onSuspectAuth: () => doubtedAfter.push(sockets.length) }).connect();
  const start = clock.now();
  while (clock.now() < start + 70_000) {
    const socket = sockets.at(-1);
    if (socket && !socket.isClosed) {
      socket.isClosed = true;
      socket.events.onClose();
    }
    await clock.advance(250);
  }
  // Refused at 0, 0.75, 2.25, 5.25, 11.25, 23.25, 45.75 and 68.25 seconds.
  expect(doubtedAfter).toEqual([3, 8]);
});

test("hears the rest of a frame in which one content is nested too deeply for a phone", async () => {
  const transport = openTransport();
  const heard: unknown[] = [];
  transport.onFrame((frame) => void heard.push(frame));
  const phone = readJsonAsPhonesDo();
  const event = (seq: number, content: string) =>
    `{"type":"message.edited","conversationId":"${CHAT}","seq":${seq},"actorId":"${CHAT}","createdAt":"${TIME}",
      "messageId":"${CHAT}","editedAt":"${TIME}","content":${content}}`;
  const events = [
    event(1, `{"text":"[\\"]","y":${nested(4000)},"z":[[1]]}`),
    event(2, `{"text":"After it"}`),
  ];
  sockets[0].events.onMessage(
    `{"type":"events","conversationId":"${CHAT}","events":[${events}],"hasMore":false}`,
  );
  await settled();
  phone.mockRestore();
  expect(heard).toMatchObject([
    { events: [{ content: { text: '["]', z: [[1]] } }, { content: { text: "After it" } }] },
  ]);
});

test("a request takes the answer with its ref and nobody else hears of it", async () => {
  const transport = openTransport();
  const heard: string[] = [];
  transport.onFrame((frame) => void heard.push(frame.type));
  const first = transport.request({ type: "call.join", conversationId: CHAT });
  const second = outcome(transport.request({ type: "call.leave", conversationId: CHAT, ref: "mine" }));
  await settled();
  expect(sockets[0].sent.map(({ ref }) => ref)).toEqual(["q1", "mine"]);

  sockets[0].receive({ type: "error", ref: "mine", code: "not_found", message: "No such call" });
  sockets[0].receive({ type: "ok", ref: "q1", seq: 7 });
  expect(await second).toBe("not_found: No such call");
  expect(await first).toMatchObject({ seq: 7 });
  expect(heard).toEqual([]);

  const late = outcome(transport.request({ type: "call.join", conversationId: CHAT }));
  await clock.advance(10_000);
  sockets[0].receive({ type: "ok", ref: "q2" });
  expect(await late).toBe("timeout: The server did not answer in time");
  expect(heard).toEqual(["ok"]);
});

test.each([
  ["it is closed", "closed: Connection closed", (transport: SocketTransport) => transport.close()],
  ["the socket drops", "closed: Connection lost", () => sockets[0].events.onClose()],
  ["it starts over", "closed: Reconnecting", (transport: SocketTransport) => transport.reconnectNow()],
])("requests fail when %s", async (_, expected, end) => {
  const transport = openTransport();
  const request = outcome(transport.request({ type: "call.join", conversationId: CHAT }));
  await settled();
  end(transport);
  expect(await request).toBe(expected);
});

test("a request waits a little for the socket and then has its full time", async () => {
  const transport = transportWith();
  expect(await outcome(transport.request({ type: "call.join", conversationId: CHAT }))).toBe(
    "closed: Not connected",
  );

  transport.connect();
  const tooLate = outcome(transport.request({ type: "call.join", conversationId: CHAT }));
  await clock.advance(5000);
  expect(await tooLate).toBe("timeout: Not connected");

  const inTime = outcome(transport.request({ type: "call.join", conversationId: CHAT }));
  await clock.advance(4000);
  sockets[0].events.onOpen();
  await clock.advance(9999);
  sockets[0].receive({ type: "ok", ref: sockets[0].sent[0].ref });
  expect(await inTime).toBe("ok");
});

test("a connection that leaves a request without a sound is given up, unless it may still be busy with what was missed", async () => {
  const transport = openTransport();
  const ask = () => outcome(transport.request({ type: "call.join", conversationId: CHAT }));
  const tooEarly = ask();
  await clock.advance(10_000);
  expect([await tooEarly, sockets.length]).toEqual(["timeout: The server did not answer in time", 1]);

  sockets[0].receive({ type: "sync.done" });
  const request = ask();
  await clock.advance(9999);
  expect(sockets).toHaveLength(1);
  await clock.advance(1);
  expect([await request, sockets.length]).toEqual(["timeout: The server did not answer in time", 2]);
});

test("a silent connection is given up ten seconds after its ping", async () => {
  const transport = openTransport();
  await clock.advance(30_000);
  sockets[0].receive({ type: "pong", t: clock.now(), serverTime: new Date(clock.now()).toISOString() });
  await clock.advance(39_999);
  expect(sockets).toHaveLength(1);
  await clock.advance(1);
  expect(sockets).toHaveLength(2);
  expect(transport.state).toBe("connecting");

  // What the old socket still says counts no more.
  sockets[0].events.onClose();
  expect(transport.state).toBe("connecting");
});

test("a frame that takes longer than a connection is given gets through on one of the next", async () => {
  openTransport();
  for (const givenMs of [40_000, 50_000]) {
    await clock.advance(givenMs);
    sockets.at(-1)!.events.onOpen();
  }
  await clock.advance(65_000);
  expect(sockets).toHaveLength(3);
  sockets[2].receive({ type: "pong", t: clock.now(), serverTime: new Date(clock.now()).toISOString() });
  await clock.advance(35_000); // ten seconds after the next ping, as ever
  expect(sockets).toHaveLength(4);
});

test("drops what it can't read and goes on", async () => {
  const transport = openTransport();
  const heard: string[] = [];
  transport.onFrame((frame) => void heard.push(frame.type));
  sockets[0].events.onMessage("no JSON");
  sockets[0].receive({ type: "from.the.future" });
  sockets[0].receive({ type: "typing", conversationId: "no id", userId: CHAT, isTyping: true });
  sockets[0].receive({ type: "sync.done" });
  expect(heard).toEqual(["sync.done"]);
});

test("every listener is through with a frame before the next frame, also when one takes time", async () => {
  const transport = openTransport();
  const heard: string[] = [];
  let goOn = () => {};
  transport.onFrame((frame) => {
    heard.push(`first ${frame.type}`);
    if (frame.type === "keys") return new Promise<void>((resolve) => (goOn = resolve));
  });
  transport.onFrame((frame) => void heard.push(`second ${frame.type}`));
  sockets[0].receive({ type: "keys", shares: [] });
  sockets[0].receive({ type: "sync.done" });
  await settled();
  expect(heard).toEqual(["first keys"]);
  goOn();
  await settled();
  expect(heard).toEqual(["first keys", "second keys", "first sync.done", "second sync.done"]);
});
