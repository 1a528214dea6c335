import {
  DisconnectReason,
  LeaveRequest_Action,
  ParticipantInfo,
  SignalResponse,
  type SpeakerInfo,
} from "@livekit/protocol";
import type { WebSocket } from "ws";
import type { Pass } from "../calls/roomEntry";
import type { Reach } from "./connection";
import { type Message, newId, Participant } from "./Participant";

const SPEAKING_ABOVE_DB = -40;
const SPEAKING_HOLDS_MS = 1_000;
const FAREWELL_MS = 5_000;
// The client wants a version to be named; below protocol 19 it leaves used media sections in place.
const SERVER = { version: "1.9.0", protocol: 15 };

/** The people of one call, and what each must hear about the others. */
export class Room {
  readonly people = new Map<string, Participant>();
  private readonly sid = newId("RM");
  /** Of sessions whose people have gone on with another device. */
  private readonly replaced = new Set<string>();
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
    const before = this.people.get(pass.userId);
    // The same device comes back with the pass that it has.
    if (before && before.passId !== pass.id) this.replaced.add(before.passId);
    before?.leave(DisconnectReason.DUPLICATE_IDENTITY);
    const others = [...this.people.values()];
    const person = new Participant(this, pass, reach);
    this.people.set(pass.userId, person);
    person.attach(socket);
    person.tell(this.welcome(person.info(), others));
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

  /** Whether the person goes on with another device, which this one hears then. It would take the call away again. */
  turnsAway({ id, userId }: Pass, client: WebSocket, isResuming: boolean): boolean {
    if (!this.replaced.has(id)) return false;
    // Without its greeting the client would take this for a failure, and try again.
    const greeting: Message = isResuming
      ? { case: "reconnect", value: { serverInfo: SERVER } }
      : this.welcome(new ParticipantInfo({ sid: newId("PA"), identity: userId }), []);
    const value = { action: LeaveRequest_Action.DISCONNECT, reason: DisconnectReason.DUPLICATE_IDENTITY };
    send(client, greeting);
    send(client, { case: "leave", value });
    // By itself the client goes at once. A socket that closes sooner takes the second message with it.
    setTimeout(() => client.close(), FAREWELL_MS);
    return true;
  }

  private welcome(participant: ParticipantInfo, others: Participant[]): Message {
    return {
      case: "join",
      value: {
        room: { sid: this.sid, name: this.name, numParticipants: this.people.size },
        participant,
        otherParticipants: others.map((other) => other.info()),
        serverInfo: SERVER,
        subscriberPrimary: true,
        fastPublish: true, // the first message then finds its channel open
        pingInterval: 5,
        pingTimeout: 15,
        enabledPublishCodecs: [{ mime: "video/VP8" }, { mime: "audio/opus" }],
      },
    };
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
  send(client, { case: "leave", value });
  client.close();
}

function send(client: WebSocket, message: Message) {
  client.send(new SignalResponse({ message }).toBinary());
}
