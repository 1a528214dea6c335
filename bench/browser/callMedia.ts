/*
 * Measures how much later picture and sound arrive in a sealed call than over a plain WebRTC
 * connection. Both people's pages get a false camera and microphone that send the time itself, and
 * the receiving page compares what arrives with its own clock, so the clocks of the two pages have
 * to agree. The call is measured first, then its pages close and the same contexts open bare ones
 * for the comparison. Functions given to `evaluate` or `addInitScript` run on the page and can use
 * only its globals and their arguments, nothing from this module.
 */
import type { Page } from "playwright-core";
import { press } from "../../e2e/testing/pages";
import { register } from "../../e2e/testing/signIn";
import { report } from "../report";
import type * as PageProbes from "./pageProbes";
import { onStage, partOf } from "./stage";

/** On the page. */
declare const probes: typeof PageProbes;
/**
 * Filled by `filmClocks`: the page's connections, in the order they were made.
 */
declare const connections: RTCPeerConnection[];

/**
 * Long enough for about ten beeps, as there is one each second.
 */
const MEASURED_MS = 10_000;
/** A sealed call may be that much later than what browsers do by themselves. */
const LATER_MS = 40;

/**
 * Both in milliseconds.
 */
interface Delays {
  picture: number;
  sound: number;
}

/** How late two people see and hear each other: in a sealed call, and over a bare connection between two pages. */
export async function main() {
  await onStage(async ({ service, phone }) => {
    const people: Page[] = [];
    for (const name of ["Ana", "Ben"]) {
      // Lets sound and video start on the bare pages, where nobody clicks.
      const page = await phone(name, ["--autoplay-policy=no-user-gesture-required"]);
      await page.context().grantPermissions(["camera", "microphone"]);
      // Set on the context before the first page loads, so it also runs on the pages opened later
      // for the bare connection.
      await page.context().addInitScript(filmClocks);
      await register(page, service.url.replace("localhost", `${name.toLowerCase()}.localhost`), name);
      people.push(page);
    }
    const [ana, ben] = people;
    await press(ana, "New chat");
    await ana.getByRole("button", { name: /^Ben / }).click();
    await press(ana, "Video call");
    // Not awaited yet: the page must already be listening when the press below comes.
    const firstPicture = ben.evaluate(() =>
      probes.msFromNext("pointerup", () => {
        // The width stays 0 until the video knows its first picture's size.
        const video = document.querySelector<HTMLVideoElement>('[aria-label="Ana\'s video"] video');
        return (video?.videoWidth ?? 0) > 0;
      }),
    );
    await press(ben, "Accept call");
    report({ name: "the other's picture, after Accept", ms: await firstPicture, limitMs: 1500 });
    await ben.waitForTimeout(3000);
    const call = await delaysAt(ben);

    // New pages of the same contexts keep the permissions and the false camera.
    const [from, to] = await Promise.all(
      people.map(async (person) => {
        const page = await person.context().newPage();
        await page.goto(`${service.url}/privacy`);
        return page;
      }),
    );
    // Ends the call, so that it does not run beside the second measurement.
    await Promise.all(people.map((person) => person.close()));
    await connect(from, to);
    await to.waitForTimeout(3000);
    const bare = await delaysAt(to);
    for (const part of ["picture", "sound"] as const) {
      // If the bare sound takes 60 ms, the sealed one may take up to 100.
      const [ms, floorMs] = [call[part], bare[part]];
      report({ name: `${part} of a sealed call, later by`, ms, floorMs, limitMs: floorMs + LATER_MS });
    }
  });
}

/** What WebRTC does without any room between. */
async function connect(from: Page, to: Page) {
  const offer = await from.evaluate(async () => {
    const connection = new RTCPeerConnection();
    const stream = await navigator.mediaDevices.getUserMedia({ audio: true, video: true });
    for (const track of stream.getTracks()) connection.addTrack(track, stream);
    await connection.setLocalDescription();
    // Nothing passes on candidates one by one here, so the description has to contain them all
    // before it leaves the page.
    while (connection.iceGatheringState !== "complete") await new Promise((done) => setTimeout(done, 20));
    return connection.localDescription!.sdp;
  });
  const answer = await to.evaluate(async (sdp) => {
    const connection = new RTCPeerConnection();
    // Set before the remote description, which is what brings the tracks.
    connection.ontrack = ({ track }) => {
      const player = document.body.appendChild(document.createElement(track.kind as "audio" | "video"));
      player.srcObject = new MediaStream([track]);
      void player.play();
    };
    await connection.setRemoteDescription({ type: "offer", sdp });
    await connection.setLocalDescription();
    while (connection.iceGatheringState !== "complete") await new Promise((done) => setTimeout(done, 20));
    return connection.localDescription!.sdp;
  }, offer);
  // The variable from the first `evaluate` is gone, so the connection is found in the list; this
  // counts on the page having made no other before it.
  await from.evaluate((sdp) => connections[0]!.setRemoteDescription({ type: "answer", sdp }), answer);
}

/** The middle one of what arrives, on a page that gets one person's clocks. */
async function delaysAt(page: Page): Promise<Delays> {
  // The middle value keeps a single stutter from deciding the result.
  const { pictures, sounds } = await page.evaluate(readClocks, MEASURED_MS);
  return { picture: partOf(pictures, 0.5), sound: partOf(sounds, 0.5) };
}

/** On the page, before all else: its camera films the time as 16 black or white bars, its microphone hears each second. */
function filmClocks() {
  const PlainConnection = window.RTCPeerConnection;
  const made: RTCPeerConnection[] = [];
  // Still a real connection to the page's code, but one that `readClocks` can find.
  const watched = class extends PlainConnection {
    constructor(settings?: RTCConfiguration) {
      super(settings);
      made.push(this);
    }
  };
  Object.assign(window, { connections: made, RTCPeerConnection: watched });

  const film = () => {
    const canvas = Object.assign(document.createElement("canvas"), { width: 640, height: 360 });
    const context = canvas.getContext("2d")!;
    setInterval(() => {
      const now = Date.now();
      // Bar n shows bit n of the milliseconds: a time ending in binary 101 paints bars 0 and 2
      // white. Sixteen bits start over after 65,536 ms.
      for (let bar = 0; bar < 16; bar++) {
        context.fillStyle = (now >> bar) & 1 ? "white" : "black";
        context.fillRect(bar * 40, 0, 40, 360);
      }
    }, 33);
    return canvas.captureStream(30).getVideoTracks()[0]!;
  };
  const ticking = () => {
    const audio = new AudioContext();
    const tone = new OscillatorNode(audio, { frequency: 800 });
    const volume = new GainNode(audio, { gain: 0 });
    const out = audio.createMediaStreamDestination();
    tone.connect(volume).connect(out);
    tone.start();
    setInterval(() => {
      // Planned on the audio clock, as timers come late: at 0.7 s past, the tone is set to start
      // in 0.3 s and last 0.1 s. Runs in the first half of a second leave it to a later one.
      const untilNext = (1000 - (Date.now() % 1000)) / 1000;
      if (untilNext > 0.5) return;
      volume.gain.setValueAtTime(0.8, audio.currentTime + untilNext);
      volume.gain.setValueAtTime(0, audio.currentTime + untilNext + 0.1);
    }, 500);
    return out.stream.getAudioTracks()[0]!;
  };
  // Only asks whether picture or sound is wanted; other wishes, such as a size, have no effect.
  navigator.mediaDevices.getUserMedia = async ({ audio, video } = {}) =>
    new MediaStream([...(video ? [film()] : []), ...(audio ? [ticking()] : [])]);
}

/** On the page: how old each picture and each beep of the other person is when it gets here. */
async function readClocks(forMs: number) {
  const tracks = connections.flatMap((one) => one.getReceivers().map(({ track }) => track));
  // A receiver's track is muted while nothing arrives, so this picks one that is in use.
  const received = (kind: string) => tracks.find((track) => track.kind === kind && !track.muted)!;
  const pictures: number[] = [];
  const sounds: number[] = [];

  const video = document.createElement("video");
  video.srcObject = new MediaStream([received("video")]);
  video.muted = true;
  await video.play();
  const context = new OffscreenCanvas(640, 360).getContext("2d", { willReadFrequently: true })!;
  const read = () => {
    const now = Date.now();
    context.drawImage(video, 0, 0, 640, 360);
    const { data } = context.getImageData(0, 180, 640, 1);
    let time = 0;
    // Reads the red value in the middle of each bar, away from edges blurred by compression.
    for (let bar = 0; bar < 16; bar++) if (data[(bar * 40 + 20) * 4]! > 127) time |= 1 << bar;
    // The mask handles the start-over: sent at 65,530 and read at 10, a picture is 16 ms old.
    pictures.push((now - time) & 0xffff);
    video.requestVideoFrameCallback(read);
  };
  video.requestVideoFrameCallback(read);

  const audio = new AudioContext();
  const ear = new AnalyserNode(audio, { fftSize: 256 });
  audio.createMediaStreamSource(new MediaStream([received("audio")])).connect(ear);
  const wave = new Float32Array(256);
  let heardAt = 0;
  const listening = setInterval(() => {
    ear.getFloatTimeDomainData(wave);
    if (Math.max(...wave) < 0.1) return;
    const now = Date.now();
    // One beep is heard by many of these checks, and only the first after 300 ms of quiet counts.
    // Beeps leave on the full second, so one heard at 12,085 ms took 85 ms; a delay of a second or
    // more would look shorter than it is.
    if (now - heardAt > 300) sounds.push(now % 1000);
    heardAt = now;
  }, 4);
  await new Promise((done) => setTimeout(done, forMs));
  clearInterval(listening);
  return { pictures, sounds };
}
