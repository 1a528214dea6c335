import type { IncomingMessage, ServerResponse } from "node:http";
import { isIP } from "node:net";
import type { Duplex } from "node:stream";
import { WebSocketServer } from "ws";
import type { MediaRooms } from "../calls/RunningCalls";
import { type Pass, readPass } from "../calls/roomEntry";
import { memberRow } from "../chats/membership";
import type { Service } from "../Service";
import type { Reach } from "./connection";
import type { Room } from "./Room";

/**
 * Where people in calls hear and see each other: the part of the LiveKit protocol that calls need. Everything whose
 * path begins with "/rtc" belongs to it.
 */
export class RoomServer implements MediaRooms {
  private readonly rooms = new Map<string, Room>();
  private readonly endedAt = new Map<string, number>();
  private readonly sockets = new WebSocketServer({ noServer: true });

  constructor(private readonly service: Service) {}

  async upgrade(request: IncomingMessage, socket: Duplex, head: Buffer) {
    socket.on("error", () => {}); // "close" follows
    const url = addressOf(request);
    const refuse = (status: string) => socket.end(`HTTP/1.1 ${status}\r\nconnection: close\r\n\r\n`);
    if (url.pathname !== "/rtc") return refuse("404 Not Found");
    // Takes a moment to load, and most runs of the service see no call. This one may be over afterwards.
    const { Room, sendToJoin } = await import("./Room");
    const pass = this.passIn(url);
    if (!pass) return refuse("401 Unauthorized");

    this.sockets.handleUpgrade(request, socket, head, (client) => {
      client.on("error", () => {});
      const known = this.rooms.get(pass.room);
      const isResuming = url.searchParams.get("reconnect") === "1";
      if (known?.turnsAway(pass, client, isResuming)) return;
      if (isResuming) {
        const isBack = known?.resume(pass, url.searchParams.get("sid"), client);
        if (!isBack) sendToJoin(client);
      } else {
        const room = known ?? this.open(new Room(pass.room, this));
        room.join(pass, client, reachOf(request));
      }
    });
  }

  /** After a refused socket the client asks here for the reason. */
  answer(request: IncomingMessage, response: ServerResponse) {
    const url = addressOf(request);
    response.setHeader("access-control-allow-origin", "*");
    // This sends the client from its newer protocol with one connection to the one with two, spoken here.
    if (url.pathname === "/rtc/v1/validate") return response.writeHead(404).end("Not spoken here");
    const isValid = this.passIn(url) !== null;
    response.writeHead(isValid ? 200 : 401).end(isValid ? "success" : "This call is over");
  }

  peopleIn(room: string): string[] {
    return this.rooms.get(room)?.connected ?? [];
  }

  remove(room: string, userId: string) {
    this.rooms.get(room)?.sendAway(userId);
  }

  end(room: string) {
    this.rooms.get(room)?.end();
  }

  close() {
    for (const room of this.rooms.values()) room.shutDown();
  }

  /** Who is gone for long is out of the call. */
  onPresence() {
    this.service.change(() => {});
  }

  onEnd(room: Room) {
    this.rooms.delete(room.name);
    this.endedAt.set(room.name, this.service.now());
  }

  /** A pass leads nowhere once its call is over, or its person out of the call or the chat. */
  private passIn(url: URL): Pass | null {
    const { settings, calls, store } = this.service;
    const pass = readPass(settings.room, url.searchParams.get("access_token") ?? "", this.service.now());
    if (!pass) return null;
    const { room, userId, givenAt } = pass;
    const isGivenSince = (time = 0) => givenAt + 1000 > time;
    const call = calls.withId(room);
    if (call) {
      const isMember = memberRow(store, call.conversationId, userId)?.left_at === null;
      return isMember && isGivenSince(call.leftAt.get(userId)) ? pass : null;
    }
    const link = store.first<{ user_id: string; approval: number }>(
      "select user_id, approval from call_links where id = ?",
      room,
    );
    // Whoever was let in was let into that one call.
    const isAdmitted = !link?.approval || link.user_id === userId || isGivenSince(this.endedAt.get(room));
    return link && isAdmitted ? pass : null;
  }

  private open(room: Room): Room {
    this.rooms.set(room.name, room);
    return room;
  }
}

function addressOf(request: IncomingMessage): URL {
  return new URL(request.url ?? "/", "http://service");
}

/** Media takes the way that the socket took, so nobody has to look for one. */
function reachOf(request: IncomingMessage): Reach {
  const address = request.socket.localAddress!.replace("::ffff:", "");
  const local = address === "::1" ? "127.0.0.1" : address;
  // An emulator calls this machine by an address of its own.
  const host = request.headers.host?.split(":")[0] ?? "";
  return { local, named: isIP(host) === 4 ? host : local };
}
