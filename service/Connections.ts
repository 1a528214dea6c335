import { ServerFrame } from "../src/model/serverFrames";
import type { Asker } from "./Change";

/** The far end of a socket, real or simulated. */
export type Link = { send: (text: string) => void; close: (code: number, reason: string) => void };

export type Connection = Asker & {
  id: number;
  link: Link;
  appVersion: string;
  /** The app is in front, as far as this socket has told. */
  isActive: boolean;
};

/** Who is connected right now. A device may be so more than once: a browser opens a socket for each tab. */
export class Connections {
  private readonly all = new Map<number, Connection>();
  private lastId = 0;

  open(asker: Asker, appVersion: string, link: Link): Connection {
    const connection = { ...asker, id: ++this.lastId, link, appVersion, isActive: true };
    this.all.set(connection.id, connection);
    return connection;
  }

  forget(id: number) {
    this.all.delete(id);
  }

  has(id: number): boolean {
    return this.all.has(id);
  }

  isOnline(userId: string): boolean {
    return this.ofUser(userId).some(({ isActive }) => isActive);
  }

  ofUser(userId: string): Connection[] {
    return this.matching((connection) => connection.userId === userId);
  }

  ofDevice(deviceId: string): Connection[] {
    return this.matching((connection) => connection.deviceId === deviceId);
  }

  toConnection(id: number, frame: ServerFrame) {
    this.send(
      this.matching((connection) => connection.id === id),
      frame,
    );
  }

  toDevice(deviceId: string, frame: ServerFrame) {
    this.send(this.ofDevice(deviceId), frame);
  }

  toUsers(userIds: string[], frame: ServerFrame) {
    const receivers = new Set(userIds);
    this.send(
      this.matching((connection) => receivers.has(connection.userId)),
      frame,
    );
  }

  toEveryone(frame: ServerFrame) {
    this.send([...this.all.values()], frame);
  }

  /** From now on nothing reaches them or comes from them; their sockets are still to be closed. */
  takeDevice(deviceId: string): Connection[] {
    const taken = this.ofDevice(deviceId);
    for (const { id } of taken) this.forget(id);
    return taken;
  }

  closeAll(code: number, reason: string) {
    for (const { link } of [...this.all.values()]) link.close(code, reason);
  }

  matching(test: (connection: Connection) => boolean) {
    return [...this.all.values()].filter(test);
  }

  private send(receivers: Connection[], frame: ServerFrame) {
    if (receivers.length === 0) return;
    // Phones drop a frame with one wrong member without a word, so the mistake must show here.
    const text = JSON.stringify(ServerFrame.parse(frame));
    for (const { link } of receivers) link.send(text);
  }
}
