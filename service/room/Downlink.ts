import { ConnectionQuality, type SessionDescription, type VideoQuality } from "@livekit/protocol";
import type { RTCDataChannel } from "werift";
import { describe, openConnection, type Reach, skipUsedNumbers } from "./connection";
import { Outlet } from "./Outlet";
import type { Source } from "./Source";

type Offer = Pick<SessionDescription, "type" | "sdp" | "id" | "midToTrackId">;

/** The connection on which a client receives the others. */
export class Downlink {
  private readonly connection;
  private readonly channels: Record<string, RTCDataChannel>;
  private readonly outlets = new Map<string, Outlet>();
  private readonly idle: Outlet[] = [];
  private isOfferWanted = false;
  private awaitsAnswer = false;
  private isClosed = false;
  private offerId = 0;

  constructor(
    private readonly reach: Reach,
    private readonly sendToClient: (offer: Offer) => void,
  ) {
    this.connection = openConnection(reach);
    this.channels = {
      _reliable: this.connection.createDataChannel("_reliable", { ordered: true }),
      _lossy: this.connection.createDataChannel("_lossy", { ordered: false, maxRetransmits: 0 }),
    };
    this.connection.dtlsTransports.forEach(skipUsedNumbers);
  }

  add(personSid: string, trackSid: string, source: Source) {
    if (this.outlets.has(trackSid)) return;
    const unused = this.idle.findIndex((one) => one.transceiver.kind === source.kind);
    const outlet =
      this.idle.splice(unused, unused < 0 ? 0 : 1)[0] ??
      new Outlet(this.connection.addTransceiver(source.kind, { direction: "sendonly" }));
    outlet.transceiver.setDirection("sendonly");
    // The client finds person and track by this name. A section used again would keep its first track id.
    outlet.transceiver.sender.streamId = `${personSid}|${trackSid}`;
    outlet.feed(source);
    this.outlets.set(trackSid, outlet);
    this.offer();
  }

  remove(trackSid: string) {
    const outlet = this.outlets.get(trackSid);
    if (!outlet) return;
    this.outlets.delete(trackSid);
    outlet.feed(undefined);
    outlet.transceiver.setDirection("inactive");
    this.idle.push(outlet);
    this.offer();
  }

  set(trackSid: string, isPaused: boolean, quality: VideoQuality) {
    this.outlets.get(trackSid)?.set(isPaused, quality);
  }

  send(channel: string, data: Buffer) {
    this.channels[channel]?.send(data);
  }

  /** Tells the client what it receives. Several changes at once make one offer. */
  offer() {
    this.isOfferWanted = true;
    setImmediate(() =>
      this.sendOffer().catch((error) => this.isClosed || console.error("Media room:", error)),
    );
  }

  /** After a lost socket: the last offer or its answer may have gone with it. */
  offerAgain() {
    this.awaitsAnswer = false;
    this.offer();
  }

  async accept(answer: SessionDescription) {
    if (answer.id !== this.offerId) return;
    await this.connection.setRemoteDescription({ type: "answer", sdp: answer.sdp });
    this.awaitsAnswer = false;
    await this.sendOffer();
  }

  quality() {
    const lost = Math.max(0, ...[...this.outlets.values()].map((outlet) => outlet.lost));
    if (this.connection.connectionState === "failed") return ConnectionQuality.LOST;
    if (lost > 0.1) return ConnectionQuality.POOR;
    return lost > 0.02 ? ConnectionQuality.GOOD : ConnectionQuality.EXCELLENT;
  }

  close() {
    this.isClosed = true;
    for (const outlet of [...this.outlets.values(), ...this.idle]) {
      outlet.feed(undefined);
      // werift forgets those that came between an offer and its answer, and they would report for ever.
      outlet.transceiver.sender.stop();
    }
    void this.connection.close();
  }

  private async sendOffer() {
    if (!this.isOfferWanted || this.awaitsAnswer || this.isClosed) return;
    this.isOfferWanted = false;
    this.awaitsAnswer = true;
    await this.connection.setLocalDescription(await this.connection.createOffer());
    const tracks = [...this.outlets].map(([sid, { transceiver }]) => [transceiver.mid, sid]);
    const sdp = describe(this.connection, this.reach);
    this.sendToClient({ type: "offer", sdp, id: ++this.offerId, midToTrackId: Object.fromEntries(tracks) });
  }
}
