import type { Page, WebSocketRoute } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { clickTwice, pressEnterThrice } from "./testing/finger";
import {
  press,
  pressInCall,
  row,
  say,
  startChat,
  startGroup,
  tapWhereItComes,
  tapWhereItWas,
} from "./testing/pages";
import { register, signInAgain } from "./testing/signIn";
import { startApp } from "./testing/startApp";

let app: Awaited<ReturnType<typeof startApp>>;
let ana: Page;
let ben: Page;
let cleo: Page;
const phrases = new Map<string, string>();
const sockets = new Set<WebSocketRoute>();
let isCutOff = false;
let isRoomAway = false;
/** How long the service takes to hear what the app says. */
let lagMs = 0;

beforeAll(async () => {
  app = await startApp();
  [ana, ben] = await Promise.all([newcomer("Ana"), newcomer("Ben")]);
  await app.camera.pointAt(ana.locator("body"));
  await startChat(ana, "Ben");
});
afterAll(() => app.close());

test("who can't reach the call's media room is told so", async () => {
  isRoomAway = true;
  await press(ana, "Voice call");
  await ana.getByText("Could not connect the call").waitFor();
  await press(ana, "Close");
  isRoomAway = false;
});

test("two people see each other in a call, one reads a chat meanwhile, and both see it end", async () => {
  await press(ana, "Video call");
  await press(ben, "Accept call");
  await Promise.all([seesMovement(ana, "Ben's video"), seesMovement(ben, "Ana's video")]);
  await seeSameEmoji(ana, ben);

  await pressInCall(ana, "More");
  await ana.keyboard.press("Escape");
  await ana.getByRole("button", { name: "Raise hand" }).waitFor({ state: "detached" });
  await pressInCall(ana, "More");
  await press(ana, "Raise hand");
  await ben.getByText("Ana raised their hand ✋").waitFor();

  await pressInCall(ben, "More");
  await press(ben, "Share screen");
  await seesMovement(ana, "Ben's screen");

  await pressInCall(ana, "Minimize call");
  await clickTwice(ana.getByRole("button", { name: "Mute microphone", exact: true }));
  await press(ana, "Unmute microphone");
  await say(ana, "You look tired");
  await pressInCall(ben, "Mute");
  await ana.getByRole("button", { name: /^Return to call with Ben/ }).click();
  await ana.getByRole("img", { name: /Microphone off/ }).waitFor();
  await pressInCall(ben, "Stop sharing your screen");
  await seesMovement(ana, "Ben's video");

  await pressInCall(ana, "End");
  await ana.getByLabel("Message", { exact: true }).waitFor();
  await ben.getByText("Video call", { exact: false }).first().waitFor();
  await press(ana, "Back");
  await ana.getByRole("tab", { name: "Calls" }).click();
  await ana.getByRole("button", { name: /^Outgoing: Video call .* to Ben/ }).waitFor();
});

test("whoever presses End twice by mouse, or thrice by keyboard, calls nobody else with it", async () => {
  await ana.setViewportSize({ width: 360, height: 400 }); // below "End" lies a row that calls back
  const rows = ana.getByRole("button", { name: /^Outgoing: Voice call .* to Ben/ });
  const end = ana.getByRole("button", { name: "End", exact: true });
  const call = async () => {
    await rows.first().click();
    await ana.getByRole("button", { name: "Mute" }).click({ trial: true });
  };
  const hasCalled = async () => {
    await ana.waitForTimeout(1000);
    return ana.url().includes("/call/");
  };
  await call();
  await clickTwice(end);
  expect(await hasCalled()).toBe(false);
  await call();
  await end.focus();
  await pressEnterThrice(ana, () => ana.locator("[aria-label^=Outgoing]:focus").waitFor());
  expect(await hasCalled()).toBe(false);
  await ana.setViewportSize({ width: 412, height: 860 });
});

test("whoever declines a call just as it stops ringing doesn't open the chat below", async () => {
  await ben.setViewportSize({ width: 412, height: 575 }); // there, it lies below that button
  await ana
    .getByRole("button", { name: /^Outgoing: Voice call .* to Ben/ })
    .first()
    .click();
  const decline = ben.getByRole("button", { name: "Decline call" });
  await decline.click({ trial: true });
  const { x, y, width, height } = (await decline.boundingBox())!;
  const hasTapped = ben.evaluate(tapWhereItWas, "Decline call");
  await press(ana, "End");
  await hasTapped;
  await ben.waitForTimeout(1000);
  expect(ben.url()).not.toContain("/chat/");
  await ben.mouse.click(x + width / 2, y + height / 2);
  await press(ben, "Back");
  await ben.setViewportSize({ width: 412, height: 860 });
});

test("whoever types when a call comes doesn't accept it with that, declines it, and writes on", async () => {
  await row(ben, "Ana").click();
  await ben.getByLabel("Message", { exact: true }).fill("I can't ");
  const hasTapped = ben.evaluate(tapWhereItComes, "Accept call");
  await ana.getByRole("button", { name: /^Outgoing: Video call .* to Ben/ }).click();
  await hasTapped;
  await ben.getByRole("button", { name: "Decline call" }).focus();
  await pressEnterThrice(ben, () => ben.locator("[aria-label=Message]:focus").waitFor());
  await ben.locator("[aria-label=Message]:focus").waitFor();
  await ben.keyboard.type("talk now");
  await press(ben, "Send");
  await ben.getByText("I can't talk now").waitFor();
  await press(ben, "Back");
});

test("a call link stays in the list that was made while the service still told of the others", async () => {
  const session = await ana.context().newCDPSession(ana);
  const told = Promise.withResolvers<string>();
  session.on("Fetch.requestPaused", ({ request, requestId }) => {
    if (request.method === "GET") told.resolve(requestId);
    else void session.send("Fetch.continueRequest", { requestId });
  });
  await session.send("Fetch.enable", {
    patterns: [{ urlPattern: "*/v1/call-links", requestStage: "Response" }],
  });
  await ana.getByRole("tab", { name: "Settings" }).click();
  await ana.getByRole("tab", { name: "Calls" }).click();
  const requestId = await told.promise;
  await ana.getByRole("button", { name: /^Create call link/ }).click();
  await press(ana, "Create and share");
  const link = ana.getByRole("button", { name: /^Call link/ });
  await link.waitFor();
  await session.send("Fetch.continueRequest", { requestId });
  await ana.waitForTimeout(500);
  expect(await link.count()).toBe(1);
  await session.detach();
});

test("whoever taps a call link twice isn't in its call with that", async () => {
  const shared = ana.evaluate(
    () =>
      new Promise<string>((done) => {
        navigator.share = async ({ text }: ShareData) => done(text!);
      }),
  );
  await ana.getByRole("button", { name: /^Create call link/ }).click();
  await press(ana, "Create and share");
  const link = await shared;
  await row(ben, "Ana").click();
  await press(ana, "Open the chat with Ben");
  await say(ana, link);
  await press(ana, "Back");
  const hasTapped = ben.evaluate(tapWhereItComes, "Join with voice");
  await ben.getByText(link).filter({ visible: true }).click();
  await hasTapped;
  await ben.waitForTimeout(1000);
  expect(ben.url()).toContain("/call-link");
  await ben.goto(app.addressOf("ben"));
});

test("a planned call lets people in by its link, once its host agrees", async () => {
  await press(ana, "Open the chat with Ben");
  await press(ana, "Attach");
  await press(ana, "Schedule call");
  await ana.getByLabel("What is the call about?").fill("The trip");
  await press(ana, "Schedule call");
  await press(ana, "Back");
  const link = ana.getByRole("button", { name: /^The trip\./ });
  await link.click({ button: "right" });
  await press(ana, "Approve each new person");
  await ana.getByText("You let each person in", { exact: false }).waitFor();
  await link.click();

  await row(ben, "Ana").click();
  const hasTapped = ana.evaluate(tapWhereItComes, "Let Ben in");
  await press(ben, "Join The trip");
  await ben.getByText("Waiting for the host to let you in…").waitFor();
  await hasTapped;
  await press(ana, "Let Ben in");
  await seesMovement(ben, "Ana's video");
});

test("a talk goes on without any socket, newcomers see everybody, and keys change when they leave", async () => {
  cleo = await newcomer("Cleo");
  await Promise.all([ana.goto(app.addressOf("ana")), ben.goto(app.addressOf("ben"))]);
  await startGroup(ana, "Hike", "Ben", "Cleo");
  await press(ana, "Video call");
  await press(ben, "Accept call");
  await press(cleo, "Decline call"); // it would not ring long enough
  const eachOther = () => Promise.all([seesMoving(ana, 2), seesMoving(ben, 2)]);
  await eachOther();
  loseSocketsFor(5000);
  while (isCutOff) await eachOther();
  await pressInCall(ana, "More");
  await press(ana, "Raise hand");
  const hasTapped = cleo.evaluate(tapWhereItComes, "Join");
  await row(cleo, "Hike").click();
  await hasTapped;
  await press(cleo, "Join");
  await seesMoving(cleo, 3);
  await cleo.getByRole("button", { name: /^Ana, .*hand raised/ }).waitFor();

  await seeSameEmoji(ana, cleo);
  const known = await emojiOf(cleo);
  await pressInCall(cleo, "End");
  await expect.poll(() => emojiOf(ana)).not.toBe(known);
  await seeSameEmoji(ana, ben);
  await eachOther();
});

test("whoever ends a call and joins it again at once stays in it, however slow the connection", async () => {
  lagMs = 1000;
  await pressInCall(ana, "End");
  await press(ana, "Join");
  await ana.waitForTimeout(3 * lagMs);
  lagMs = 0;
  await Promise.all([seesMoving(ana, 2), seesMoving(ben, 2)]);
});

test("whoever goes on with a call on another device, and comes back, hears and sees everybody", async () => {
  const tablet = await app.openPhone("tablet");
  await signInAgain(tablet, app.addressOf("tablet"), "ana", phrases.get("Ana")!);
  await row(tablet, "Hike").click();
  await press(cleo, "Join");
  for (const [device, before] of [
    [tablet, ana],
    [ana, tablet],
  ]) {
    await press(device, "Join");
    await before.getByText("The call moved to your other device").waitFor();
    const everybody = [device, ben, cleo];
    await Promise.all(everybody.map((page) => seesMoving(page, 3)));
    await Promise.all(everybody.map((page) => hears(page, 2)));
  }
});

async function newcomer(name: string): Promise<Page> {
  const phone = name.toLowerCase();
  const page = await app.openPhone(phone);
  await page.routeWebSocket(/./, (socket) => {
    if (isCutOff || (isRoomAway && socket.url().includes("/rtc"))) return void socket.close();
    const server = socket.connectToServer();
    socket.onMessage(
      (frame) => void setTimeout(() => server.send(frame), socket.url().includes("/rtc") ? 0 : lagMs),
    );
    sockets.add(socket);
  });
  phrases.set(name, await register(page, app.addressOf(phone), name));
  return page;
}

/** Of the connection and of the call's media room, on all phones. */
function loseSocketsFor(ms: number) {
  isCutOff = true;
  for (const socket of sockets) void socket.close();
  sockets.clear();
  setTimeout(() => {
    isCutOff = false;
  }, ms);
}

/** Whoever has just got a new key is ahead of the other for a moment. */
function seeSameEmoji(one: Page, other: Page) {
  return expect.poll(async () => (await emojiOf(one)) === (await emojiOf(other))).toBe(true);
}

function emojiOf(page: Page) {
  return page.getByRole("button", { name: /Security emoji: / }).getAttribute("aria-label");
}

async function seesMovement(page: Page, label: string) {
  const video = page.getByLabel(label, { exact: true }).locator("video");
  await expect
    .poll(() => video.evaluate((element: HTMLVideoElement) => element.videoWidth))
    .toBeGreaterThan(0);
}

/** Also oneself. */
async function seesMoving(page: Page, people: number) {
  const frames = () =>
    page
      .locator("video")
      .evaluateAll((videos: HTMLVideoElement[]) =>
        videos.map((video) => video.getVideoPlaybackQuality().totalVideoFrames),
      );
  const before = await frames();
  const moving = async () => (await frames()).filter((count, index) => count > (before[index] ?? 0) + 5);
  await expect.poll(async () => (await moving()).length).toBe(people);
}

/** Others. Every microphone here beeps once in a while. */
async function hears(page: Page, people: number) {
  const heard = () =>
    page.evaluate(async () => {
      const context = new AudioContext();
      const meters = [...document.querySelectorAll("audio")].map(({ srcObject }) => {
        const meter = context.createAnalyser();
        context.createMediaStreamSource(srcObject as MediaStream).connect(meter);
        return meter;
      });
      const loud = new Set<AnalyserNode>();
      const samples = new Float32Array(2048);
      for (let look = 0; look < 60 && loud.size < meters.length; look++) {
        await new Promise((resolve) => setTimeout(resolve, 40));
        for (const meter of meters) {
          meter.getFloatTimeDomainData(samples);
          if (samples.some((sample) => Math.abs(sample) > 0.005)) loud.add(meter);
        }
      }
      await context.close();
      return loud.size;
    });
  await expect.poll(heard).toBe(people);
}
