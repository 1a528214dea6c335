/*
 * Turns the packets of whichever track and layer is chosen into one RTP stream with unbroken
 * numbering. `feed` picks the track and `set` the quality; each packet then passes through `push`,
 * which drops layers that are not wanted, changes layer at a VP8 key frame and adds the offsets
 * worked out by `startLayer`. The numbers sent last outlive a change of layer or track, because
 * the next change continues from them.
 */
import { VideoQuality } from "@livekit/protocol";
import { type RTCRtpTransceiver, RtcpRrPacket, RtpHeader, RtpPacket } from "werift";
import { isBefore, readVp8, renumberVp8, type Vp8 } from "./packets";
import type { Layer, Source } from "./Source";

const LAYER_LIVES_MS = 1_000;

/** One track on its way to one person. To the browser it is one stream, whatever layer or track feeds it. */
export class Outlet {
  isPaused = false;
  quality = VideoQuality.HIGH;
  lost = 0; // the share of packets that lately did not arrive
  private source: Source | undefined;
  private layer: Layer | undefined;
  private layerStart = 0;
  private shift = { sequence: 0, time: 0, picture: 0, base: 0 };
  private last = { sequence: -1, time: 0, picture: 0, base: 0, at: 0 };

  constructor(readonly transceiver: RTCRtpTransceiver) {
    const { sender } = transceiver;
    sender.onReady.subscribe(() => this.source?.askKeyFrame());
    sender.onPictureLossIndication.subscribe(() => this.source?.askKeyFrame());
    sender.onRtcp.subscribe((packet) => {
      if (!(packet instanceof RtcpRrPacket)) return;
      const report = packet.reports.find(({ ssrc }) => ssrc === sender.ssrc);
      // RTCP gives the share in 256ths: a reported 64 becomes 0.25.
      if (report) this.lost = report.fractionLost / 256;
    });
  }

  feed(source: Source | undefined) {
    this.source?.outlets.delete(this);
    this.source = source;
    this.layer = undefined;
    this.isPaused = false;
    this.quality = VideoQuality.HIGH;
    source?.outlets.add(this);
    source?.askKeyFrame();
  }

  set(isPaused: boolean, quality: VideoQuality) {
    // Packets were skipped during the pause, so video has to start over from a key frame, with its
    // numbers joined to the last ones sent.
    if (this.isPaused && !isPaused) this.layer = undefined;
    this.isPaused = isPaused;
    this.quality = quality;
    if (!isPaused && this.layer !== this.wantedLayer()) this.source?.askKeyFrame();
  }

  push({ header, payload }: RtpPacket, layer: Layer) {
    if (this.isPaused) return;
    const vp8 = this.source?.kind === "video" ? readVp8(payload) : undefined;
    if (layer !== this.layer) {
      if (layer !== this.wantedLayer()) return;
      // Until the key frame comes, `layer` stays as it is, so packets of the former layer still
      // pass.
      if (vp8 && !vp8.startsKeyFrame) return this.source?.askKeyFrame();
      this.startLayer(layer, header, vp8);
    }
    if (isBefore(header.sequenceNumber, this.layerStart)) return; // sent again from before the change

    const sequence = (header.sequenceNumber + this.shift.sequence) & 0xffff;
    const time = (header.timestamp + this.shift.time) >>> 0;
    const picture = ((vp8?.picture ?? 0) + this.shift.picture) & 0x7fff;
    const base = ((vp8?.base ?? 0) + this.shift.base) & 0xff;
    // A late packet still goes out under its own number, but must not move `last` back, or the
    // next layer would start on numbers already used.
    const isNewest = this.last.sequence < 0 || isBefore(this.last.sequence, sequence);
    if (isNewest) this.last = { sequence, time, picture, base, at: Date.now() };

    const numbers = { sequenceNumber: sequence, timestamp: time, marker: header.marker };
    const body = vp8 ? renumberVp8(payload, vp8, picture, base) : payload;
    void this.transceiver.sender.sendRtp(new RtpPacket(new RtpHeader(numbers), body));
  }

  private wantedLayer() {
    const live = this.source?.layers.filter((layer) => Date.now() - layer.lastAt < LAYER_LIVES_MS) ?? [];
    // Needs the layers in rising quality. With 0 and 2 live and 1 wanted, 0 is taken; with only 1
    // and 2 live and 0 wanted, 1 is.
    return live.findLast((layer) => layer.quality <= this.quality) ?? live[0];
  }

  /** Each layer counts on its own. The browser takes a jump for loss or an old packet, and the picture stops. */
  private startLayer(layer: Layer, header: RtpHeader, vp8: Vp8 | undefined) {
    this.layer = layer;
    this.layerStart = header.sequenceNumber;
    // Nothing was sent yet, so the first layer keeps its own numbers.
    if (this.last.sequence < 0) return;
    // Clock ticks per millisecond, 90 for video and 48 for Opus: a break of 40 ms gives 3600 or
    // 1920. At least one millisecond passes, so time moves on.
    const ticks = Math.max(1, Date.now() - this.last.at) * (vp8 ? 90 : 48);
    // After 500, a layer starting at 65000 gets the shift -64499: its first packet becomes 501,
    // its next 502. Negative sums are wrapped by the masks in `push`.
    this.shift = {
      sequence: this.last.sequence + 1 - header.sequenceNumber,
      time: this.last.time + ticks - header.timestamp,
      picture: this.last.picture + 1 - (vp8?.picture ?? 0),
      base: this.last.base + 1 - (vp8?.base ?? 0),
    };
  }
}
