/*
 * Runs one client's signalling session: requests from its socket go one by one through `handle`,
 * which steers an uplink for what the client sends and a downlink for what it gets from others.
 * `addTrack` only registers a track; a later offer gives it a source in `matchTracks`, and from
 * then on others can receive it. Participants reach each other's downlinks through the room's map
 * of people. The session outlives a lost socket for a while, so that `attach` can give it a new
 * one, whereas `leave` ends it for good.
 */
import { randomUUID } from "node:crypto";
import {
  type AddTrackRequest,
  DataPacket,
  DisconnectReason,
  LeaveRequest_Action,
  ParticipantInfo,
  ParticipantInfo_State,
  SignalRequest,
  SignalResponse,
  TrackInfo,
  TrackType,
  type UpdateTrackSettings,
  VideoQuality,
} from "@livekit/protocol";
import type { WebSocket } from "ws";
import type { Pass } from "../calls/roomEntry";
import { type Reach, sentTracks } from "./connection";
import { Downlink } from "./Downlink";
import type { Source } from "./Source";
import { Uplink } from "./Uplink";

const RESUME_WITHIN_MS = 15_000;
const TRACK_KNOWN_AFTER_MS = 2_000;

export type Message = NonNullable<ConstructorParameters<typeof SignalResponse>[0]>["message"];
/** The room, as one of its people sees it. */
interface Company {
  people: Map<string, Participant>;
  announce(person: Participant): void;
  remove(person: Participant): void;
  /** Somebody's socket was lost, or is back. */
  onPresence(): void;
}
interface Track {
  info: TrackInfo;
  /**
   * The client's own id for the track, which its offer repeats; the server's id is `info.sid`.
   */
  clientId: string;
  source?: Source; // once the client sends it
}

/** One session of one person: answers its client's messages and owns its two media connections. */
export class Participant {
  readonly sid = newId("PA");
  readonly identity: string;
  readonly passId: string;
  readonly tracks = new Map<string, Track>();
  readonly down: Downlink;
  isSpeaking = false;
  spokeAt = 0;
  /**
   * Sequence number of the last numbered data packet from this client. On resuming, the room
   * reports it back, so the client can tell what has arrived.
   */
  lastMessage = 0;
  private readonly up: Uplink;
  private readonly joinedAt = Date.now();
  private socket: WebSocket | undefined;
  private resumeTimer: ReturnType<typeof setTimeout> | undefined;
  /**
   * Undefined as long as the session lives. Once set it is not cleared, and it stops further
   * messages, timers and a second `leave`.
   */
  private leftFor: DisconnectReason | undefined;
  private name: string;
  private metadata = "";
  private attributes: Record<string, string> = {};
  private version = 0;
  private work = Promise.resolve();

  constructor(
    private readonly room: Company,
    { id, userId, name }: Pass,
    reach: Reach,
  ) {
    this.identity = userId;
    this.passId = id;
    this.name = name;
    this.up = new Uplink(reach, (channel, data) => this.passOn(channel, data));
    this.down = new Downlink(reach, (offer) => this.tell({ case: "offer", value: offer }));
  }

  /**
   * Each call raises `version`, so clients can tell a newer state from an older one. Tracks
   * without a source are left out, as nobody could receive them yet.
   */
  info() {
    const { identity, name, metadata, attributes } = this;
    const hasLeft = this.leftFor !== undefined;
    return new ParticipantInfo({
      sid: this.sid,
      identity,
      name,
      metadata,
      attributes,
      state: hasLeft ? ParticipantInfo_State.DISCONNECTED : ParticipantInfo_State.ACTIVE,
      disconnectReason: this.leftFor,
      joinedAt: BigInt(Math.floor(this.joinedAt / 1000)),
      joinedAtMs: BigInt(this.joinedAt),
      version: ++this.version,
      tracks: [...this.tracks.values()].filter((track) => track.source).map((track) => track.info),
      permission: { canSubscribe: true, canPublish: true, canPublishData: true, canUpdateMetadata: true },
    });
  }

  get isConnected(): boolean {
    return this.leftFor === undefined && this.socket?.readyState === 1;
  }

  attach(socket: WebSocket) {
    clearTimeout(this.resumeTimer);
    // The old socket reports its end only after `socket` points to the new one, so the handler
    // below can tell the two apart.
    this.socket?.terminate();
    this.socket = socket;
    socket.on("message", (data: Buffer) => {
      // One after the other: an offer must not overtake the track it brings.
      this.work = this.work
        .then(() => this.handle(SignalRequest.fromBinary(data).message))
        .catch((error) => {
          // Catching here keeps `work` resolved: a message that cannot be read or handled does not
          // hold up the next. After `leave`, work still waiting may fail on closed connections,
          // which needs no log.
          if (this.leftFor === undefined) console.error("Media room:", error);
        });
    });
    socket.on("close", () => {
      // The end of a replaced socket must not start the timer, or it would throw out a session
      // that has just come back.
      if (this.socket !== socket || this.leftFor !== undefined) return;
      this.room.onPresence();
      this.resumeTimer = setTimeout(() => this.leave(DisconnectReason.SIGNAL_CLOSE), RESUME_WITHIN_MS);
    });
  }

  tell(message: Message) {
    // Messages for a lost socket are dropped, not queued. The room makes up for it on resuming by
    // sending the state of all people again.
    if (this.socket?.readyState === 1) this.socket.send(new SignalResponse({ message }).toBinary());
  }

  leave(reason: DisconnectReason) {
    if (this.leftFor !== undefined) return;
    // Comes first, because the steps below lead back here: closing the socket fires its handler,
    // and `remove` may close the room, which calls `leave` on whoever is still in it. The room's
    // last announcement also reads it to report the person as disconnected.
    this.leftFor = reason;
    clearTimeout(this.resumeTimer);
    // Must go out before the socket closes.
    this.tell({ case: "leave", value: { reason, action: LeaveRequest_Action.DISCONNECT } });
    this.socket?.close();
    for (const track of this.tracks.values()) this.unpublish(track);
    this.up.close();
    this.down.close();
    this.room.remove(this);
  }

  receiveAll(others: Participant[]) {
    for (const other of others) for (const track of other.tracks.values()) this.receive(other, track);
    this.down.offer(); // also without tracks: the client counts as connected once this connection stands
  }

  /** The loudest moment since the last call, in decibels; 0 is the loudest possible. */
  takeLoudness() {
    const sounds = [...this.tracks.values()].map(({ info, source }) => ({
      info,
      loudness: source?.takeLoudness() ?? -127,
    }));
    // Muted tracks do not count. The -127 also covers a person without tracks, for whom the
    // maximum would otherwise be minus infinity.
    return Math.max(-127, ...sounds.filter(({ info }) => !info.muted).map(({ loudness }) => loudness));
  }

  /** Spares the client the layers of its picture that nobody watches. */
  tellDemand() {
    for (const { info, source } of this.tracks.values()) {
      // Right after publishing, the client drops such a message.
      if (!source || info.layers.length < 2 || Date.now() - source.startedAt < TRACK_KNOWN_AFTER_MS) continue;
      const layers = info.layers.map((layer) => layer.quality);
      const watched = [...source.outlets]
        .filter((outlet) => !outlet.isPaused)
        .map((outlet) => outlet.quality);
      if (!watched.length) watched.push(VideoQuality.LOW); // for whoever comes next
      // Each viewer gets the best layer not above the wanted quality, or else the first one. With
      // layers 0, 1 and 2 and viewers wanting 2 and 0, layer 1 is switched off. This needs
      // `info.layers` in rising order.
      const needed = watched.map((quality) => layers.findLast((layer) => layer <= quality) ?? layers[0]);
      // The room calls this several times a second, so an unchanged demand is not sent again.
      if (needed.join() === source.toldDemand) continue;
      source.toldDemand = needed.join();
      const qualities = layers.map((quality) => ({ quality, enabled: needed.includes(quality) }));
      const value = { trackSid: info.sid, subscribedCodecs: [{ codec: "vp8", qualities }] };
      this.tell({ case: "subscribedQualityUpdate", value });
    }
  }

  private async handle(message: SignalRequest["message"]) {
    if (this.leftFor !== undefined) return;
    switch (message.case) {
      case "ping":
        return this.tell({ case: "pong", value: BigInt(Date.now()) });
      case "pingReq":
        return this.tell({ case: "pongResp", value: { lastPingTimestamp: message.value.timestamp } });
      case "addTrack":
        return this.addTrack(message.value);
      case "offer": {
        const { id, sdp } = message.value;
        const answer = await this.up.answer(sdp);
        // Sources must exist before the client gets the answer and starts sending, since the
        // uplink drops packets of sections it does not know.
        this.matchTracks(sentTracks(sdp));
        return this.tell({ case: "answer", value: { type: "answer", sdp: answer, id } });
      }
      case "answer":
        return this.down.accept(message.value);
      case "mute": {
        const track = this.tracks.get(message.value.sid);
        // `info()` hands out this same object, so the announcement below carries the change.
        if (track) track.info.muted = message.value.muted;
        return this.room.announce(this);
      }
      case "trackSetting":
        for (const sid of message.value.trackSids) {
          this.down.set(
            sid,
            message.value.disabled,
            wantedQuality(message.value, this.find(sid)?.track.info),
          );
        }
        return;
      case "subscription": {
        const { subscribe, trackSids, participantTracks } = message.value;
        for (const sid of [...trackSids, ...participantTracks.flatMap((one) => one.trackSids)]) {
          const found = this.find(sid);
          // A wish for a track that no one has any more ends in `remove`, like an unsubscription.
          if (found && subscribe) this.receive(found.person, found.track);
          else this.down.remove(sid);
        }
        return;
      }
      case "updateMetadata": {
        const { name, metadata, attributes } = message.value;
        // An empty name or metadata leaves the old value; attributes are merged key by key.
        this.name = name || this.name;
        this.metadata = metadata || this.metadata;
        this.attributes = { ...this.attributes, ...attributes };
        // `announce` skips the person it is about, so the client hears of its own change here.
        this.tell({ case: "update", value: { participants: [this.info()] } });
        return this.room.announce(this);
      }
      case "leave":
        return this.leave(DisconnectReason.CLIENT_INITIATED);
    }
  }

  private addTrack(request: AddTrackRequest) {
    const { type, name, muted, source, width, height, layers, encryption, stream } = request;
    const mimeType = type === TrackType.AUDIO ? "audio/opus" : "video/VP8";
    const track = { type, name, muted, source, width, height, layers, encryption, stream, mimeType };
    const info = new TrackInfo({ ...track, sid: newId("TR"), simulcast: layers.length > 1 });
    // Stored without a source, and so unseen by others until an offer contains this `cid`.
    this.tracks.set(info.sid, { info, clientId: request.cid });
    this.tell({ case: "trackPublished", value: { cid: request.cid, track: info } });
  }

  /** Only the client's offer tells when a track really starts, and when it is gone. */
  private matchTracks(sent: Map<string, string>) {
    const tracks = [...this.tracks.values()];
    const ended = tracks.filter((track) => track.source && !sent.has(track.info.mid));
    for (const track of ended) this.unpublish(track);
    const started = [...sent].flatMap(([mid, clientId]) => {
      // Sections already running find nothing here, because their tracks have a source. That keeps
      // a repeated offer from opening them twice.
      const track = tracks.find((one) => !one.source && one.clientId === clientId);
      if (!track) return [];
      track.info.mid = mid;
      track.source = this.up.open(mid, track.info.type === TrackType.AUDIO ? "audio" : "video");
      return [track];
    });
    if (!ended.length && !started.length) return;
    this.room.announce(this); // first, so that the others know the track when it arrives
    for (const other of this.room.people.values()) {
      if (other === this) continue;
      for (const track of started) other.receive(this, track);
    }
  }

  private unpublish({ info }: Track) {
    this.tracks.delete(info.sid);
    this.tell({ case: "trackUnpublished", value: { trackSid: info.sid } });
    for (const other of this.room.people.values()) other.down.remove(info.sid);
  }

  /**
   * A track without a source is passed over; `matchTracks` calls again for everyone once it
   * starts.
   */
  private receive(from: Participant, { info, source }: Track) {
    if (source) this.down.add(from.sid, info.sid, source);
  }

  private find(trackSid: string) {
    for (const person of this.room.people.values()) {
      const track = person.tracks.get(trackSid);
      if (track) return { person, track };
    }
    return undefined;
  }

  private passOn(channel: string, data: Buffer) {
    const packet = DataPacket.fromBinary(data);
    if (packet.sequence) this.lastMessage = packet.sequence;
    // Sender fields are overwritten with the session's own, whatever the client wrote in them.
    packet.participantSid = this.sid;
    packet.participantIdentity = this.identity;
    const { value, destinationIdentities } = packet;
    // User packets carry their addressees inside the value, others on the packet itself. An empty
    // list means everybody but the sender.
    const only = value.case === "user" ? value.value.destinationIdentities : destinationIdentities;
    const bytes = Buffer.from(packet.toBinary());
    for (const other of this.room.people.values()) {
      if (other !== this && (!only.length || only.includes(other.identity))) other.down.send(channel, bytes);
    }
  }
}

export function newId(kind: "RM" | "PA" | "TR") {
  // The first twelve hex digits stand before the UUID's version digit, so all 48 bits are random.
  return `${kind}_${randomUUID().replaceAll("-", "").slice(0, 12)}`;
}

/** The client names a quality, or else the size it draws: then the smallest layer that fills it. */
function wantedQuality({ quality, width, height }: UpdateTrackSettings, track?: TrackInfo) {
  if (!width || !track) return quality;
  // Comparing longer sides makes upright and wide pictures alike. With layers of 320, 640 and
  // 1280, a drawn size of 700 asks for at least 560 and gets 640; 900 asks for 720 and gets 1280.
  // The layers must run from small to large.
  const size = Math.max(width, height);
  return (
    track.layers.find((layer) => Math.max(layer.width, layer.height) >= 0.8 * size)?.quality ??
    VideoQuality.HIGH
  );
}
