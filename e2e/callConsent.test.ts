import { LeaveRequest_Action, SignalResponse } from "@livekit/protocol";
import type { Page, WebSocketRoute } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { CallState } from "../src/model/callState";
import { uuidv7 } from "../src/model/ids";
import { nudgeAndClick } from "./testing/finger";
import { press, pressInCall, say, startChat, startGroup, tapWhereItComes } from "./testing/pages";
import { createAccount, register } from "./testing/signIn";
import { startApp } from "./testing/startApp";

// The service and its media room say what they like. People are seen and heard only as they pressed.

/** On the page: what was used, and how often. */
declare const used: { camera: number; microphone: number };
/** Whatever films or listens there. Cameras and the choice of a screen take until `pictures` are ready. */
declare const captures: {
  tracks: MediaStreamTrack[];
  pictures: Promise<void>;
  start(): void;
  /** By another app. */
  isCameraTaken: boolean;
};

interface Lines {
  service?: WebSocketRoute;
  room?: WebSocketRoute;
  /** How often this person went into a media room. */
  entries: number;
  microphoneId?: string;
  /** The room takes nothing more that this person sends. */
  isFull?: boolean;
  refused: number;
  /** What the room says of it meanwhile, while it takes its time. */
  late?: (() => void)[];
  call?: CallState;
}

let app: Awaited<ReturnType<typeof startApp>>;
let ana: Page;
let ben: Page;
const linesOf = new Map<Page, Lines>();
/** What the service makes of each call that it tells of; null when it keeps that to itself. */
let retell = (call: CallState): CallState | null => call;

beforeAll(async () => {
  app = await startApp();
  [ana, ben] = await Promise.all([newcomer("Ana"), newcomer("Ben")]);
  await app.camera.pointAt(ana.locator("body"));
  await startChat(ana, "Ben");
  await say(ana, "Shall we talk?");
  await ben.getByRole("button", { name: /^Ana/ }).click();
});
afterAll(() => app.close());

test("in a voice call, nobody is filmed, heard or moved into the clear by a word from outside", async () => {
  await press(ana, "Voice call");
  const hasTapped = ben.evaluate(tapWhereItComes, "Camera"); // meant for "End", which stood there
  await press(ben, "Accept call");
  const isSealed = (page: Page) => page.getByRole("button", { name: /Security emoji: / }).waitFor();
  await Promise.all([isSealed(ana), isSealed(ben), hasTapped]);

  await press(ben, "Mute");
  const before = await ben.evaluate(() => used.microphone);
  const { room, microphoneId: sid } = linesOf.get(ben)!;
  const message = { case: "mute", value: { sid, muted: false } } as const;
  room!.send(Buffer.from(new SignalResponse({ message }).toBinary()));
  tellBoth({ kind: "video", e2ee: { on: false, waitingFor: [] } });
  await ana.waitForTimeout(3000);
  expect(await ben.evaluate(() => used.microphone)).toBe(before);
  await ben.getByRole("button", { name: "Unmute" }).waitFor();
  await Promise.all([isSealed(ana), isSealed(ben)]);

  const callId = uuidv7();
  tellBoth({ callId, kind: "video", e2ee: { on: false, waitingFor: [] } });
  await Promise.all([seesChat(ana), seesChat(ben)]);
  await ana.waitForTimeout(2000);
  for (const page of [ana, ben]) {
    expect(await page.evaluate(() => used.camera)).toBe(0);
    expect(linesOf.get(page)!.entries).toBe(1);
  }
  tellBoth({ callId, state: "ended" });
});

test("where messages are encrypted, no call begins in the clear, and people read why", async () => {
  for (const [isBensFault, reason] of [
    [false, "This device could not encrypt the call, so it was ended."],
    [true, "Not end-to-end encrypted until Ben updates Tolvex."],
  ] as const) {
    retell = (call) => ({ ...call, e2ee: { on: false, waitingFor: isBensFault ? call.ringing : [] } });
    await press(ana, "Voice call");
    await ana.getByText(reason).waitFor();
    await press(ana, "Close");
  }
  expect(linesOf.get(ana)!.entries).toBe(1);
  retell = (call) => call;
});

test("who presses Voice call isn't filmed in the video call that others make of it", async () => {
  retell = (call) => (call.participants.length === 2 ? call : null); // neither has heard of the other's
  await press(ben, "Video call");
  await press(ana, "Voice call");
  await Promise.all([ana, ben].map((page) => page.getByRole("button", { name: "Mute" }).waitFor()));
  await expect.poll(() => ben.evaluate(() => used.camera)).toBeGreaterThan(0);
  await ana.getByLabel("Ben's video", { exact: true }).waitFor();
  expect(await ana.evaluate(() => used.camera)).toBe(0);
  retell = (call) => call;
  await pressInCall(ana, "End");
  await seesChat(ben);
});

test.each([0, 3000])(
  "a camera that starts and a screen that is chosen %i ms after a call's end are let go",
  async (lateMs) => {
    await ana.evaluate(() => {
      captures.pictures = new Promise((start) => {
        captures.start = start;
      });
    });
    await press(ana, "Video call");
    await press(ben, "Accept call");
    await ana.getByRole("button", { name: "Mute" }).waitFor();
    await pressInCall(ana, "More");
    await press(ana, "Share screen");
    await ana
      .getByRole("button", { name: "End", exact: true })
      .evaluate((end, ms) => end.addEventListener("click", () => setTimeout(captures.start, ms)), lateMs);
    await pressInCall(ana, "End");
    await seesChat(ana);
    await expect.poll(() => ana.evaluate(isCapturing), { timeout: 7000 }).toBe(false);
  },
);

test("a camera that was turned off stays off when a key or a click asks for the hidden controls", async () => {
  await press(ana, "Video call");
  await press(ben, "Accept call");
  await ana.getByLabel("Ben's video", { exact: true }).waitFor();
  await pressInCall(ana, "Camera");
  const { x, y } = (await ana.getByRole("button", { name: "Camera", exact: true }).boundingBox())!;
  const before = await ana.evaluate(() => used.camera);
  for (const ask of [
    () => ana.keyboard.press("Enter"), // the button had the focus
    () => nudgeAndClick(ana, { x: x + 20, y: y + 20 }), // and the mouse still lies there
  ]) {
    await ana.locator("[inert] [aria-label=Camera]").waitFor({ state: "attached" });
    await ask();
    await ana.waitForTimeout(1000);
    expect(await ana.evaluate(() => used.camera)).toBe(before);
    await ana.mouse.click(200, 300); // they don't hide from the keyboard
  }
  await pressInCall(ana, "End");
  await seesChat(ana);
});

test("two gaps in the network leave on what was on, and off what was off", async () => {
  await press(ana, "Video call");
  await press(ben, "Accept call");
  const picture = ben.getByLabel("Ana's video", { exact: true });
  await picture.waitFor();
  await press(ana, "Mute");
  const lines = linesOf.get(ana)!;
  lines.isFull = true;
  loseRoom(lines);
  await expect.poll(() => lines.refused).toBe(2);
  lines.isFull = false;
  loseRoom(lines);
  await ana.getByText("Reconnecting…").waitFor({ state: "detached" });
  await ana.locator("[aria-label=Camera][aria-pressed=true]").waitFor();
  await picture.waitFor();
  await ana.getByRole("button", { name: "Unmute" }).waitFor();
  await ben.getByRole("img", { name: /Microphone off/ }).waitFor();
  await pressInCall(ana, "End");
  await seesChat(ana);
  await expect.poll(() => ana.evaluate(isCapturing), { timeout: 5000 }).toBe(false);
});

test("on the way back into a slow room, and without the camera, who presses Mute is heard no more", async () => {
  await press(ana, "Video call");
  await press(ben, "Accept call");
  const picture = ben.getByLabel("Ana's video", { exact: true });
  await picture.waitFor();
  await ana.evaluate(() => {
    captures.isCameraTaken = true;
  });
  const lines = linesOf.get(ana)!;
  const comeBack = async (...presses: string[]) => {
    lines.late = [];
    loseRoom(lines);
    await expect.poll(() => lines.late!.length).toBe(1);
    await ana.locator("[aria-label=Camera][aria-pressed=false]").waitFor();
    for (const name of presses) await pressInCall(ana, name);
    for (const say of lines.late) say();
    lines.late = undefined;
    await ana.getByText("Reconnecting…").waitFor({ state: "detached" });
  };
  const isMuted = async () => {
    await ana.getByRole("button", { name: "Unmute" }).waitFor();
    await ben.getByRole("img", { name: /Microphone off/ }).waitFor();
    expect(await ana.evaluate(isHeard)).toBe(false);
  };
  await comeBack("Mute", "Unmute");
  await pressInCall(ana, "Mute");
  await isMuted();
  await pressInCall(ana, "Unmute");
  await ben.getByRole("img", { name: /Microphone off/ }).waitFor({ state: "detached" });
  await comeBack("Mute");
  await isMuted();
  await pressInCall(ana, "End");
  await seesChat(ana);
  await ana.evaluate(() => {
    captures.isCameraTaken = false;
  });
});

test("whoever ends a call on the way back into its room is neither filmed nor heard after it", async () => {
  await press(ana, "Video call");
  await press(ben, "Accept call");
  await ben.getByLabel("Ana's video", { exact: true }).waitFor();
  const lines = linesOf.get(ana)!;
  const before = await ana.evaluate(() => captures.tracks.length);
  lines.isFull = true;
  loseRoom(lines);
  await expect.poll(() => ana.evaluate(() => captures.tracks.length)).toBe(before + 2); // taken up anew
  await pressInCall(ana, "End");
  await seesChat(ana);
  await expect.poll(() => ana.evaluate(isCapturing), { timeout: 5000 }).toBe(false);
  lines.isFull = false;
});

test("who is called before having keys can stop being seen and heard, though the way to them lies over the call", async () => {
  const dora = await app.openPhone("dora");
  await createAccount(dora, app.addressOf("dora"), "Dora");
  await press(ana, "Back");
  await startChat(ana, "Dora");
  await press(ana, "Video call");
  await press(dora, "Accept call");
  const picture = ana.getByLabel("Dora's video", { exact: true });
  await picture.waitFor();
  const cameras = dora.getByRole("button", { name: "Camera", exact: true });
  await expect.poll(() => cameras.count()).toBe(2); // the call's own, and the one over it
  await press(dora, "Camera");
  await picture.waitFor({ state: "detached" });
  await press(dora, "End");
  await seesChat(ana);
});

test("somebody without a camera takes part in a video call, also after a moment without a network", async () => {
  const cleo = await newcomer("Cleo", false);
  await cleo.route("**/calls/*/token", (request) => request.abort(), { times: 1 });
  await press(ana, "Back");
  await startGroup(ana, "Hike", "Ben", "Cleo");
  await press(ana, "Video call");
  await press(ben, "Accept call");
  await press(cleo, "Accept call");
  await cleo.getByText("Your camera is not available: the call goes on with audio only").waitFor();
  await expect.poll(() => cleo.locator("video").count()).toBe(2);
  await ana.getByRole("button", { name: /^Cleo\b/ }).waitFor();
});

async function newcomer(name: string, hasCamera = true): Promise<Page> {
  const phone = name.toLowerCase();
  const page = await app.openPhone(phone);
  const lines: Lines = { entries: 0, refused: 0 };
  linesOf.set(page, lines);
  await page.routeWebSocket(/./, (socket) => {
    const server = socket.connectToServer();
    const isRoom = socket.url().includes("/rtc");
    if (isRoom) lines.entries++;
    lines[isRoom ? "room" : "service"] = socket;
    server.onMessage((data) => {
      if (typeof data !== "string") {
        const { message } = SignalResponse.fromBinary(data);
        if (message.case === "trackPublished") {
          lines.microphoneId ??= message.value.track?.sid;
          if (lines.isFull) return void lines.refused++;
          if (lines.late) return void lines.late.push(() => socket.send(data));
        }
        return socket.send(data);
      }
      const frame = JSON.parse(data);
      if (frame.type !== "call.state") return socket.send(data);
      lines.call = frame;
      const told = retell(frame);
      if (told) socket.send(JSON.stringify(told));
    });
  });
  await page.addInitScript(watchMedia, hasCamera);
  await register(page, app.addressOf(phone), name);
  return page;
}

function tellBoth(lie: Partial<CallState>) {
  for (const { service, call } of linesOf.values()) service!.send(JSON.stringify({ ...call, ...lie }));
}

/** As after a moment without a network: the way in is taken anew. */
function loseRoom({ room }: Lines) {
  const message = { case: "leave", value: { action: LeaveRequest_Action.RECONNECT } } as const;
  room!.send(Buffer.from(new SignalResponse({ message }).toBinary()));
}

async function seesChat(page: Page) {
  await page.getByLabel("Message", { exact: true }).waitFor();
}

/** Runs in the page. */
function isCapturing() {
  return captures.tracks.some(({ readyState }) => readyState === "live");
}

function isHeard() {
  return captures.tracks.some(({ kind, readyState, enabled }) => {
    return kind === "audio" && readyState === "live" && enabled;
  });
}

function watchMedia(hasCamera: boolean) {
  const counts = { camera: 0, microphone: 0 };
  const captures = { tracks: [] as MediaStreamTrack[], pictures: Promise.resolve(), isCameraTaken: false };
  Object.assign(window, { used: counts, captures });
  const { mediaDevices } = navigator;
  const ask = mediaDevices.getUserMedia.bind(mediaDevices);
  const askForScreen = mediaDevices.getDisplayMedia.bind(mediaDevices);
  const takeTime = async (stream: MediaStream) => {
    captures.tracks.push(...stream.getTracks());
    if (stream.getVideoTracks().length > 0) await captures.pictures;
    return stream;
  };
  mediaDevices.getDisplayMedia = async (wanted) => takeTime(await askForScreen(wanted));
  mediaDevices.getUserMedia = async (wanted) => {
    if (wanted?.video && !hasCamera) throw new DOMException("Requested device not found", "NotFoundError");
    if (wanted?.video && captures.isCameraTaken) throw new DOMException("In use", "NotReadableError");
    if (wanted?.video) counts.camera++;
    if (wanted?.audio) counts.microphone++;
    return takeTime(await ask(wanted));
  };
  const { get, set } = Object.getOwnPropertyDescriptor(MediaStreamTrack.prototype, "enabled")!;
  Object.defineProperty(MediaStreamTrack.prototype, "enabled", {
    get,
    set(this: MediaStreamTrack, isOn: boolean) {
      if (isOn && !this.enabled) counts[this.kind === "video" ? "camera" : "microphone"]++;
      set!.call(this, isOn);
    },
  });
}
