/*
 * Checks how video calls behave in a phone's small call window, which a fake one on Ana's page
 * replaces. The app hands its settings to the fake and listens to it, while the tests read those
 * settings and play the phone's part through `inWindow`: showing the window, closing it or
 * pressing its buttons. Ben's page has no fake and serves as the other end, where one can see
 * whether Ana is filmed. Each test ends or leaves its call on the shared pages, so their order
 * counts.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { SmallWindow, SmallWindowSettings } from "../src/platform/smallWindowContract";
import { press, pressInCall, startChat } from "./testing/pages";
import { register } from "./testing/signIn";
import { startApp } from "./testing/startApp";

let app: Awaited<ReturnType<typeof startApp>>;
let ana: Page;
let ben: Page;

beforeAll(async () => {
  app = await startApp();
  ana = await app.openPhone("ana");
  // An init script runs only when a page loads, before the page's own scripts. Ana's page is open
  // already, so it needs the reload to get the fake window.
  await ana.addInitScript(installSmallWindow);
  await ana.reload();
  await register(ana, app.addressOf("ana"), "Ana");
  ben = await app.newcomer("Ben");
  await app.camera.pointAt(ana.locator("body"));
});
afterAll(() => app.close());

test("a video call goes on in the small window, and ends from there", async () => {
  await startChat(ana, "Ben");
  await press(ana, "Video call");
  await press(ben, "Accept call");
  const labels = { microphone: "Mute", hangUp: "End call" };
  const face = { enabled: true, width: 9, height: 16, muted: false, labels };
  // `settings` is null until the app calls `prepare`, so this also waits for that call.
  await expect.poll(() => inWindow("settings")).toEqual(face);
  await pressInCall(ben, "More");
  await press(ben, "Share screen");
  await expect.poll(() => inWindow("settings")).toMatchObject({ height: 1000 });
  await pressInCall(ben, "Stop sharing your screen");

  await pressInCall(ana, "Minimize call");
  await inWindow("show", true);
  const picture = ana.locator("video").last();
  // The small window has room for the picture alone, so it has to fill the page from corner to
  // corner.
  const whole = { x: 0, y: 0, ...ana.viewportSize() };
  await expect.poll(() => picture.boundingBox()).toEqual(whole);
  await picture.click({ trial: true }); // nothing lies above it
  // The press reaches the app through `onAction`. The app then has to hand over new settings, in
  // which both the state and the button's label have changed.
  await inWindow("press", "microphone");
  await expect
    .poll(() => inWindow("settings"))
    .toMatchObject({ muted: true, labels: { microphone: "Unmute" } });

  // Back to full size with `isUnseen` false, after which the camera must still be on. The call was
  // minimized before, so it has to be opened again to reach its camera button.
  await inWindow("show", false);
  await ana.getByRole("button", { name: /^Return to call with Ben/ }).click();
  const camera = ana.getByRole("button", { name: "Camera", exact: true });
  await expect.poll(() => camera.getAttribute("aria-pressed")).toBe("true");
  await inWindow("show", true);
  await inWindow("hide"); // nobody is filmed behind other apps who has closed the call's picture
  await expect.poll(() => camera.getAttribute("aria-pressed")).toBe("false");

  await inWindow("show", true);
  await inWindow("press", "hangUp");
  // Nothing but `show` and `hide` changes this value, and the test calls neither after the press.
  // It turns false only when the app itself calls `leave`.
  await expect.poll(() => inWindow("isOpen")).toBe(false);
  await expect.poll(() => inWindow("settings")).toMatchObject({ enabled: false });
});

test("who turns the camera on in a voice call, which has no such window, isn't filmed after leaving the app", async () => {
  await press(ana, "Voice call");
  await press(ben, "Accept call");
  await pressInCall(ana, "Camera");
  const picture = ben.getByLabel("Ana's video", { exact: true });
  await picture.waitFor();
  // The window was not shown in this call, so the watchers hear only that the app is unseen.
  await inWindow("hide");
  await picture.waitFor({ state: "detached" });
  await pressInCall(ana, "End");
});

test("who leaves the app while a video call connects is filmed once they are back", async () => {
  // Holds the token request until the page counts as hidden, so that Ana is away at the very
  // moment when the call connects.
  await ana.route("**/calls/*/token", async (request) => {
    await ana.evaluate(look, "hidden");
    await request.continue();
  });
  await press(ana, "Video call");
  await press(ben, "Accept call");
  await ben.getByRole("button", { name: "Mute" }).waitFor();
  await ana.getByRole("button", { name: "Mute" }).waitFor();
  const picture = ben.getByLabel("Ana's video", { exact: true });
  // `count` doesn't wait, so a picture that comes by mistake gets two seconds to appear first.
  await ben.waitForTimeout(2000);
  expect(await picture.count()).toBe(0);
  await ana.evaluate(look, "visible");
  await picture.waitFor();
});

/** Runs in the page. */
function look(visibilityState: string) {
  // Covers the browser's own value with one on the document itself. It has to be configurable,
  // since the same document goes from "hidden" to "visible" and a second definition would throw
  // otherwise.
  Object.defineProperty(document, "visibilityState", { value: visibilityState, configurable: true });
  // Changing the property tells nobody, so the event has to be sent by hand.
  document.dispatchEvent(new Event("visibilitychange"));
}

/** Asks the stand-in, or has it do something. */
function inWindow(name: keyof StandIn, argument?: unknown) {
  return ana.evaluate(
    ([name, argument]) => {
      const { smallWindow } = window as unknown as { smallWindow: Record<string, unknown> };
      const value = smallWindow[name as string];
      return typeof value === "function" ? value(argument) : value;
    },
    [name, argument],
  );
}

interface StandIn extends SmallWindow {
  settings: SmallWindowSettings | null;
  show(isSmall: boolean, isUnseen?: boolean): void;
  hide(): void;
  press(action: "microphone" | "hangUp"): void;
}

/** Runs in the page: phones have such a window, browsers don't. */
function installSmallWindow() {
  let isSmall = false;
  const watchers = new Set<(isUnseen: boolean) => void>();
  const hearers = new Set<(action: "microphone" | "hangUp") => void>();
  const standIn: StandIn = {
    settings: null,
    opensAtEachLeave: false,
    prepare(settings) {
      standIn.settings = settings;
    },
    isOpen: () => isSmall,
    // Leaving counts as closing: it ends in `show(false, true)`, and the watchers hear that
    // nothing of the app is seen any more.
    leave: () => standIn.hide(),
    onChange(listener) {
      watchers.add(listener);
      return () => watchers.delete(listener);
    },
    onAction(listener) {
      hearers.add(listener);
      return () => hearers.delete(listener);
    },
    show(next, isUnseen = false) {
      isSmall = next;
      for (const listener of watchers) listener(isUnseen);
    },
    hide: () => standIn.show(false, true),
    press(action) {
      for (const listener of hearers) listener(action);
    },
  };
  Object.assign(window, { smallWindow: standIn });
}
