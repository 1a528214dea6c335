/*
 * Gives tests people and devices on a running service. Requests go over HTTP through the app's own
 * client, while frames are handed straight to the service in the same process, so their effects
 * can be read from `frames` at once. `startService` has to come first, as it points the client at
 * the service. The client's address and token are shared by all devices.
 */
import { setApiToken } from "../../src/foundation/api";
import { api } from "../../src/foundation/endpoints";
import { apiUrl, setApiUrl } from "../../src/foundation/serverAddress";
import type { AuthResponse } from "../../src/model/account";
import type { ClientFrame, Cursor } from "../../src/model/clientFrames";
import { uuidv7 } from "../../src/model/ids";
import type { BlobView } from "../../src/model/media";
import type { ServerFrame } from "../../src/model/serverFrames";
import type { Connection } from "../Connections";
import { createService } from "../createService";

type FrameOf<Type extends ServerFrame["type"]> = Extract<ServerFrame, { type: Type }>;
/**
 * Works on each member of the union in turn, so every kind of frame keeps its own fields; a plain
 * `Omit` would keep only those they share.
 */
type WithoutRef<Frame> = Frame extends ClientFrame ? Omit<Frame, "ref"> : never;

const PHONE = { platform: "android", name: "Phone", appVersion: "1.7.0" } as const;
const PASSWORD = "password";

/** One more device of somebody, which hasn't connected yet. */
export function logIn(username: string): Promise<AuthResponse> {
  return api.auth.login({ username, password: PASSWORD, device: PHONE });
}

/** The service with people who ask it through the app's own client. */
export async function startService() {
  // Port 0 lets the system pick a free one, so the address is known only from `running.url`.
  const running = await createService({ port: 0, dataDir: null, test: true, allowsPlaying: true });
  await setApiUrl(running.url);

  return {
    ...running,
    async join(...usernames: string[]) {
      const people: Device[] = [];
      for (const username of usernames) people.push(await joinAs(running.service, username));
      return people;
    },
    deviceOf: (signIn: AuthResponse) => new Device(running.service, signIn),
    /** One more device of somebody. */
    async signIn(username: string) {
      return new Device(running.service, await logIn(username));
    },
  };
}

/** A newcomer without keys: what they send is not sealed. */
export async function joinAs(service: Service, username: string): Promise<Device> {
  const account = {
    ...{ inviteCode: "BV-PLAY-2345", username, displayName: username },
    ...{ password: PASSWORD, device: PHONE },
  };
  return new Device(service, await api.auth.register(account));
}

type Service = Awaited<ReturnType<typeof createService>>["service"];

/** One device, with what arrived on its socket. Frames arrive at once, before `request` returns. */
export class Device {
  readonly id: string;
  readonly userId: string;
  frames: ServerFrame[] = [];
  private readonly token: string;
  private connection: Connection | null = null;

  constructor(
    private readonly service: Service,
    signIn: AuthResponse,
  ) {
    this.id = signIn.deviceId;
    this.userId = signIn.user.id;
    this.token = signIn.token;
    this.connect();
  }

  /** Catches up from these cursors. */
  connect(cursors: Cursor[] = []) {
    // A new list each time, so `frames` holds what came since the last `connect`, and a list that
    // a test kept from before stops growing.
    this.frames = [];
    const send = (text: string) => void this.frames.push(JSON.parse(text));
    this.connection = this.service.connect(this.service.signedInDevice(this.token), {
      send,
      // Does nothing, so `connection` stays set when the service closes the link, until
      // `disconnect` or the next `connect`.
      close: () => {},
    });
    this.send({ type: "hello", appVersion: "1.7.0", cursors });
  }

  disconnect() {
    if (this.connection) this.service.disconnect(this.connection);
    this.connection = null;
  }

  /**
   * All devices get the same client, and reading this property sets whose token it uses. Read it
   * anew for each request: a client kept in a variable would ask as whichever device was read
   * last.
   */
  get api(): typeof api {
    setApiToken(this.token);
    return api;
  }

  /** For requests that have no place in the app's table. */
  async fetch(
    path: string,
    { headers, ...request }: RequestInit & { headers?: Record<string, string> } = {},
  ) {
    // `fetch` is the global function here, not this method. The device's token is spread last, so
    // it wins over an `authorization` from the caller.
    return fetch(`${apiUrl()}/v1${path}`, {
      ...request,
      headers: { ...headers, authorization: `Bearer ${this.token}` },
    });
  }

  async upload(bytes: string, headers: Record<string, string> = {}): Promise<BlobView> {
    const about = { "x-purpose": "attachment", "content-type": "application/octet-stream", ...headers };
    return (await this.fetch("/media", { method: "POST", body: bytes, headers: about })).json();
  }

  send(frame: ClientFrame) {
    this.service.receive(this.connection!, JSON.stringify(frame));
  }

  /** The "ok" or the "error". */
  request(frame: WithoutRef<ClientFrame>, ref = uuidv7()) {
    this.send({ ...frame, ref } as ClientFrame);
    // Searches from the end, because a test may repeat a `ref` and then the latest answer counts.
    // An "ok" is returned as the whole frame, an "error" only as its code.
    const answer = this.frames.findLast((one) => "ref" in one && one.ref === ref);
    if (answer?.type !== "ok" && answer?.type !== "error") throw new Error(`No answer to ${frame.type}`);
    return answer.type === "ok" ? answer : answer.code;
  }

  /**
   * Returns the id even when the message is refused, since the answer isn't looked at. Pass an
   * `id` to send the same message again.
   */
  say(conversationId: string, text: string, id = uuidv7()) {
    const clientTs = new Date().toISOString();
    this.request({
      type: "message.send",
      id,
      conversationId,
      kind: "text",
      content: { type: "text", text },
      clientTs,
    });
    return id;
  }

  received<Type extends ServerFrame["type"]>(type: Type): FrameOf<Type>[] {
    return this.frames.filter((frame): frame is FrameOf<Type> => frame.type === type);
  }

  /** The types of the live events, in the order they came. */
  get events() {
    return this.received("event").map(({ event }) => event);
  }
}
