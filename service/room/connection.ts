import {
  useAudioLevelIndication as audioLevel,
  useSdesRTPStreamId as layerId,
  type RTCDtlsTransport,
  RTCPeerConnection,
  RTCRtpCodecParameters,
  useSdesMid as sectionId,
} from "werift";

/** How a client reaches this machine: the address its socket came to, and what the client calls it. */
export interface Reach {
  local: string;
  named: string;
}

const OPUS = new RTCRtpCodecParameters({
  mimeType: "audio/opus",
  clockRate: 48_000,
  channels: 2,
  payloadType: 111,
  parameters: "minptime=10;useinbandfec=1",
});
const VP8 = new RTCRtpCodecParameters({
  mimeType: "video/VP8",
  clockRate: 90_000,
  payloadType: 96,
  rtcpFeedback: [{ type: "nack" }, { type: "nack", parameter: "pli" }, { type: "goog-remb" }],
});

export function openConnection(reach: Reach) {
  return new RTCPeerConnection({
    iceLite: true, // the client looks for the way; its own candidates are not needed
    iceServers: [],
    iceUseIpv6: false,
    iceAdditionalHostAddresses: [reach.local],
    iceInterfaceAddresses: { udp4: reach.local },
    bundlePolicy: "max-bundle",
    codecs: { audio: [OPUS], video: [VP8] },
    headerExtensions: {
      audio: [sectionId(), audioLevel()],
      video: [sectionId(), layerId()],
    },
  });
}

/** Our own description, fit for the client. */
export function describe(connection: RTCPeerConnection, reach: Reach) {
  return connection
    .localDescription!.sdp.split("\r\n")
    .filter((line) => !line.startsWith("a=candidate:") || line.includes(` ${reach.local} `))
    .map((line) =>
      line.startsWith("a=candidate:") ? line.replace(` ${reach.local} `, ` ${reach.named} `) : line,
    )
    .map((line) => line.replace(/^m=(audio|video) 0 /, "m=$1 9 ")) // port 0 would bury an idle section for good
    .join("\r\n");
}

/** What a client's offer sends: media section → the client's own id of the track. */
export function sentTracks(sdp: string) {
  const tracks = new Map<string, string>();
  for (const section of sdp.split(/^m=/m).slice(1)) {
    const mid = /^a=mid:(\S+)/m.exec(section)?.[1];
    const track = /^a=msid:\S+ (\S+)/m.exec(section)?.[1];
    if (mid && track && /^a=send(only|recv)/m.test(section)) tracks.set(mid, track);
  }
  return tracks;
}

/**
 * werift gives its last handshake record a number that it gives again to one of the first data records.
 * The client drops that one as a repetition, and a message waits a second for its next try.
 */
export function skipUsedNumbers(transport: RTCDtlsTransport) {
  transport.onStateChange.subscribe((state) => {
    if (state === "connected") transport.dtls!.dtls.recordSequenceNumber = 1_000;
  });
}

/**
 * After a lost socket, the client looks for its way anew. werift forgets the old way then and, connected as it is, never
 * takes the new one: nothing would reach the client on this connection any more.
 */
export function lookForWayAgain({ state, iceTransport }: RTCDtlsTransport) {
  if (state !== "connected" || iceTransport.connection.nominated) return;
  Object.assign(iceTransport.connection, { checkListDone: false }); // or it would give up at once
  iceTransport.start().catch(() => {}); // it has left meanwhile
}
