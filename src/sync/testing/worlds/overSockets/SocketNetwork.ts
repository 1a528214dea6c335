import { WebSocket } from "ws";
import { ApiError, apiFetch } from "../../../../foundation/api";
import type { SocketEvents } from "../../../../platform/contracts";
import { sockets } from "../../../../platform/sockets";
import type { Line } from "../Line";
import type { LineSocket, Network, Request } from "../Setting";

/** The machine's own network. REST goes to the address that the app's client has. */
export class SocketNetwork implements Network {
  onTraffic = () => {};

  constructor(private readonly url: string) {}

  open(line: Line, events: SocketEvents): LineSocket {
    const address = line.isOffline ? "ws://localhost:1" : `${this.url.replace("http", "ws")}/v1/ws`;
    const onClose = () => {
      line.sockets.delete(lineSocket);
      events.onClose();
    };
    const headers = { authorization: `Bearer ${line.token}` };
    const socket = sockets.open(address, headers, { ...events, onClose }) as WebSocket;
    const lineSocket: LineSocket = {
      send: (text) => socket.send(text),
      close: () => socket.close(),
      cut: () => socket.terminate(),
      stall(ms) {
        if (socket.readyState !== WebSocket.OPEN) return;
        socket.pause();
        line.clock.setTimeout(() => socket.resume(), ms);
      },
    };
    line.sockets.add(lineSocket);
    return lineSocket;
  }

  async request<Answer>(line: Line, route: string, { body, headers }: Request = {}): Promise<Answer> {
    if (line.isOffline) throw new ApiError(0, "network", "Could not reach the server");
    const [method, path] = route.split(" ");
    const { token } = line;
    if (!(body instanceof Uint8Array)) return apiFetch<Answer>(path, { method, body, token });
    return this.upload<Answer>(path, body, { ...headers, authorization: `Bearer ${token}` });
  }

  private async upload<Answer>(path: string, bytes: Uint8Array, headers: Record<string, string>) {
    const body = new Uint8Array(bytes);
    const answer = await fetch(`${this.url}/v1${path}`, { method: "POST", headers, body });
    if (!answer.ok) throw new ApiError(answer.status, "internal", "Refused");
    return (await answer.json()) as Answer;
  }
}
