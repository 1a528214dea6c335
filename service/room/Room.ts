import { DisconnectReason, LeaveRequest_Action, SignalResponse, type SpeakerInfo } from "@livekit/protocol";
import type { WebSocket } from "ws";
import type { Pass } from "../calls/roomEntry";
import type { Reach } from "./connection";
import { type Message, newId, Participant } from "./Participant";

const SPEAKING_ABOVE_DB = -40;
const SPEAKING_HOLDS_MS = 1_000;
// The client wants a version to be named; below protocol 19 it leaves used media sections in place.
const SERVER = { version: "1.9.0", protocol: 15 };

/** The people of one call, and what each must hear about the others. */
export class Room {
  readonly people = new Map<string, Participant>();
  private readonly sid = newId("RM");
  private isClosed = false;
  private readonly timers = [
    setInterval(() => this.watch(), 300),
    setInterval(() => this.tellQuality(), 3_000),
  ];

  constructor(
    readonly name: string,
    private readonly listener: { onPresence(): void; onEnd(room: Room): void },
  ) {}

  /** Whom a message would reach now. */
  get connected(): string[] {
    return [...this.people.values()].filter((one) => one.isConnected).map(({ identity }) => identity);
  }

  join(pass: Pass, socket: WebSocket, reach: Reach) {
    this.people.get(pass.userId)?.leave(DisconnectReason.DUPLICATE_IDENTITY);
    const others = [...this.people.values()];
    const person = new Participant(this, pass, reach);
    this.people.set(pass.userId, person);
    person.attach(socket);
    person.tell({
      case: "join",
      value: {
        room: { sid: this.sid, name: this.name, numParticipants: this.people.size },
        participant: person.info(),
        otherParticipants: others.map((other) => other.info()),
        serverInfo: SERVER,
        subscriberPrimary: true,
        fastPublish: true, // the first message then finds its channel open
        pingInterval: 5,
        pingTimeout: 15,
        enabledPublishCodecs: [{ mime: "video/VP8" }, { mime: "audio/opus" }],
      },
    });
    person.receiveAll(others);
    this.announce(person);
    this.onPresence();
  }

  /** The socket was lost, but not the session: sound and picture have gone on meanwhile. */
  resume({ userId }: Pass, sid: string | null, socket: WebSocket): boolean {
    const person = this.people.get(userId);
    if (!person || person.sid !== sid) return false;
    person.attach(socket);
    person.tell({ case: "reconnect", value: { serverInfo: SERVER, lastMessageSeq: person.lastMessage } });
    person.tell({
      case: "update",
      value: { participants: [...this.people.values()].map((one) => one.info()) },
    });
    person.down.offerAgain();
    this.onPresence();
    return true;
  }

  announce(person: Participant) {
    const message: Message = { case: "update", value: { participants: [person.info()] } };
    for (const other of this.people.values()) if (other !== person) other.tell(message);
  }

  remove(person: Participant) {
    if (this.people.get(person.identity) === person) this.people.delete(person.identity);
    this.announce(person);
    this.onPresence();
    // Not at once: whoever takes the place of an older session of theirs comes right after.
    setImmediate(() => !this.people.size && this.close(DisconnectReason.ROOM_CLOSED));
  }

  sendAway(userId: string) {
    this.people.get(userId)?.leave(DisconnectReason.PARTICIPANT_REMOVED);
  }

  end() {
    this.close(DisconnectReason.ROOM_DELETED);
  }

  shutDown() {
    this.close(DisconnectReason.SERVER_SHUTDOWN);
  }

  private close(reason: DisconnectReason) {
    if (this.isClosed) return;
    this.isClosed = true;
    this.timers.forEach(clearInterval);
    for (const person of [...this.people.values()]) person.leave(reason);
    this.listener.onEnd(this);
  }

  onPresence() {
    this.listener.onPresence();
  }

  private tellAll(message: Message) {
    for (const person of this.people.values()) person.tell(message);
  }

  private watch() {
    const speakers: Partial<SpeakerInfo>[] = [];
    for (const person of this.people.values()) {
      person.tellDemand();
      const loudness = person.takeLoudness();
      if (loudness > SPEAKING_ABOVE_DB) person.spokeAt = Date.now();
      const isSpeaking = Date.now() - person.spokeAt < SPEAKING_HOLDS_MS;
      if (isSpeaking === person.isSpeaking) continue;
      person.isSpeaking = isSpeaking;
      speakers.push({ sid: person.sid, active: isSpeaking, level: isSpeaking ? 10 ** (loudness / 20) : 0 });
    }
    if (speakers.length) this.tellAll({ case: "speakersChanged", value: { speakers } });
  }

  private tellQuality() {
    const updates = [...this.people.values()].map((one) => ({
      participantSid: one.sid,
      quality: one.down.quality(),
    }));
    this.tellAll({ case: "connectionQuality", value: { updates } });
  }
}

/** For a client whose session is gone, as after a restart of the service: it joins anew by itself. */
export function sendToJoin(client: WebSocket) {
  const value = { action: LeaveRequest_Action.RECONNECT, reason: DisconnectReason.STATE_MISMATCH };
  client.send(new SignalResponse({ message: { case: "leave", value } }).toBinary());
  client.close();
}
