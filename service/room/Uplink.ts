/*
 * Receives what one client sends over a werift connection and sorts it by track and layer.
 * `answer` handles each offer, and `open` then ties a media section to a source. Packets arrive in
 * `take`; `recognise` reads the section and layer of a new SSRC from header extensions, and later
 * packets are found by SSRC alone. Two timers send feedback, one for lost video packets and one
 * for a bitrate limit, and they run until `close`.
 */
import {
  GenericNack,
  PictureLossIndication,
  ReceiverEstimatedMaxBitrate,
  type RtcpPacket,
  RtcpPayloadSpecificFeedback,
  RtcpTransportLayerFeedback,
  type RtpPacket,
} from "werift";
import { describe, lookForWayAgain, openConnection, type Reach, skipUsedNumbers } from "./connection";
import { isBefore } from "./packets";
import { type Layer, Source } from "./Source";

const MOST_MISSING = 50;
const MOST_TRIES = 5;
const BITS_PER_SECOND = 4_000_000;
const LAYER_NAMES = ["q", "h", "f"]; // in the order of VideoQuality
const MID = "urn:ietf:params:rtp-hdrext:sdes:mid";
const LAYER_NAME = "urn:ietf:params:rtp-hdrext:sdes:rtp-stream-id";
const LOUDNESS = "urn:ietf:params:rtp-hdrext:ssrc-audio-level";

/** The connection on which a client sends its sound, pictures and messages. */
export class Uplink {
  private readonly connection;
  private readonly sources = new Map<string, Source>();
  private readonly streams = new Map<number, { source: Source; layer: Layer }>();
  /**
   * Transports already listened to. `answer` runs for every offer, and a second subscription would
   * deliver each packet twice.
   */
  private readonly transports = new WeakSet<object>();
  private readonly timers = [
    setInterval(() => this.allowBits(), 1_000),
    setInterval(() => this.askMissing(), 40),
  ];

  constructor(
    private readonly reach: Reach,
    onMessage: (channel: string, data: Buffer) => void,
  ) {
    this.connection = openConnection(reach);
    this.connection.onDataChannel.subscribe((channel) => {
      channel.onMessage.subscribe((data) => onMessage(channel.label, data as Buffer));
    });
  }

  async answer(offer: string) {
    // Otherwise werift gives the place of an ended track to the next one, and then misses its section.
    for (const transceiver of this.connection.getTransceivers()) transceiver.usedForSender = true;
    // Two kinds of feedback go wrong in werift with several tracks or layers. Lost packets are asked for below
    // (askMissing), and a plain limit (allowBits) replaces the transport-wide kind.
    const sdp = offer.replace(
      /^a=(rtcp-fb:\d+ (nack|transport-cc)|extmap:\d+ \S*transport-wide-cc\S*)\r\n/gm,
      "",
    );
    await this.connection.setRemoteDescription({ type: "offer", sdp });
    for (const transport of this.connection.dtlsTransports) {
      if (this.transports.has(transport)) continue;
      this.transports.add(transport);
      transport.onRtp.subscribe((packet) => this.take(packet));
      skipUsedNumbers(transport);
    }
    await this.connection.setLocalDescription(await this.connection.createAnswer());
    this.connection.dtlsTransports.forEach(lookForWayAgain);
    // Puts a plain `nack` line before each `nack pli` line. The plain kind was cut from the offer
    // above, but the client must see it in the answer to send lost packets again.
    return describe(this.connection, this.reach).replace(/^(a=rtcp-fb:\d+ nack) pli\r\n/gm, "$1\r\n$&");
  }

  /** Expects a track in a media section of the last offer. */
  open(mid: string, kind: "audio" | "video") {
    const source = new Source(kind, (mediaSsrc) => {
      const feedback = new PictureLossIndication({ senderSsrc: 1, mediaSsrc });
      this.send(new RtcpPayloadSpecificFeedback({ feedback }));
    });
    this.sources.set(mid, source);
    return source;
  }

  close() {
    this.timers.forEach(clearInterval);
    void this.connection.close();
  }

  private take(packet: RtpPacket) {
    const stream = this.streams.get(packet.header.ssrc) ?? this.recognise(packet);
    if (!stream) return;
    const { source, layer } = stream;
    // Gaps are noted for video only; lost sound is not asked for again.
    if (source.kind === "audio") source.hear(this.extension(packet, LOUDNESS));
    else noteMissing(layer, packet.header.sequenceNumber);
    source.push(packet, layer);
  }

  /** Only its first packets say which section and layer a stream belongs to. */
  private recognise(packet: RtpPacket) {
    // With an unknown section the packet is dropped, and the stream's next packet tries again.
    const source = this.sources.get(this.extension(packet, MID)?.toString() ?? "");
    if (!source) return undefined;
    const { ssrc, sequenceNumber: newest } = packet.header;
    // "f" gives 2. A stream without a layer name gives -1, raised to 0, so a single layer counts
    // as the lowest and suits any wanted quality.
    const quality = Math.max(0, LAYER_NAMES.indexOf(this.extension(packet, LAYER_NAME)?.toString() ?? ""));
    const layer: Layer = { ssrc, quality, newest, missing: new Map(), lastAt: 0 };
    source.layers.push(layer);
    // Layers show up in any order, but `Outlet` picks among them by rising quality.
    source.layers.sort((a, b) => a.quality - b.quality);
    this.streams.set(ssrc, { source, layer });
    return { source, layer };
  }

  private extension(packet: RtpPacket, uri: string) {
    // Extension ids are agreed per connection, so the packet's id is looked up by its URI.
    return packet.header.extensions.find(({ id }) => this.connection.extIdUriMap[id] === uri)?.payload;
  }

  private send(packet: RtcpPacket) {
    const transport = this.connection.dtlsTransports[0];
    if (transport?.state === "connected") void transport.sendRtcp([packet]).catch(() => {}); // the next one may pass
  }

  private askMissing() {
    for (const { source, layer } of this.streams.values()) {
      const lost = [...layer.missing.keys()];
      if (!lost.length) continue;
      const feedback = new GenericNack({ senderSsrc: 1, mediaSourceSsrc: layer.ssrc, lost });
      this.send(new RtcpTransportLayerFeedback({ feedback }));
      for (const [packet, tries] of layer.missing) {
        layer.missing.set(packet, tries + 1);
        // A number starts at 0 tries and is asked for in six rounds, 40 ms apart. In the sixth
        // `tries` is 5: the packet is given up, and a key frame has to repair the picture.
        if (tries < MOST_TRIES) continue;
        layer.missing.delete(packet);
        source.askKeyFrame();
      }
    }
  }

  private allowBits() {
    const ssrcs = [...this.streams].filter(([, { source }]) => source.kind === "video").map(([ssrc]) => ssrc);
    if (!ssrcs.length) return;
    // The limit is sent as mantissa times two to the exponent: 4,000,000 >> 6 is 62,500, and
    // 62,500 * 64 is the full value again. The shift is needed because the mantissa has only 18
    // bits.
    const limit = { brExp: 6, brMantissa: BITS_PER_SECOND >> 6 };
    const streams = { senderSsrc: 1, mediaSsrc: 0, ssrcNum: ssrcs.length, ssrcFeedbacks: ssrcs };
    const feedback = new ReceiverEstimatedMaxBitrate({ uniqueID: "REMB", ...streams, ...limit });
    this.send(new RtcpPayloadSpecificFeedback({ feedback }));
  }
}

function noteMissing(layer: Layer, packet: number) {
  // A packet that was sent again closes its own gap, and being older it leaves `newest` alone.
  layer.missing.delete(packet);
  if (!isBefore(layer.newest, packet)) return;
  // The mask carries the count over the wrap: from 65534 to 1 the gap is 3, and 0 and 65535 are
  // noted.
  const gap = (packet - layer.newest) & 0xffff;
  // After a big jump only the 49 numbers just before the packet are asked for.
  for (let back = 1; back < Math.min(gap, MOST_MISSING); back++)
    layer.missing.set((packet - back) & 0xffff, 0);
  layer.newest = packet;
}
