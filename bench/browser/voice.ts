/*
 * Measures two delays on one page: from the press until the recorder runs, and from the tap until
 * a note is playing. For each, a hook is put into the browser's own media classes first, then the
 * real button is pressed, and the hook's promise gives the time. Recording is judged after taking
 * off what a bare recorder needs in the same round. The middle of seven rounds goes to report.
 */
import type { Page } from "playwright-core";
import { press } from "../../e2e/testing/pages";
import { signIn } from "../../e2e/testing/signIn";
import { report } from "../report";
import { MADE_UP_DEVICES, onStage, partOf, slowDown } from "./stage";

const ROUNDS = 7;

/** How soon a voice note is recorded and heard, on a phone's processor. */
export async function main() {
  await onStage(async ({ service, phone }) => {
    service.controls?.seed({ people: 2, chats: 1, messages: 1 });
    const page = await phone("speaker", MADE_UP_DEVICES);
    await signIn(page, service.url, "p001");
    await page.getByRole("button", { name: /^Person 2/ }).click();
    // This first note is sent before the page is slowed. It provides the Play button that the
    // second half taps.
    await record(page);
    await press(page, "Send the voice note");
    await page.getByRole("button", { name: "Play", exact: true }).waitFor();
    await slowDown(page);

    const later: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      await page.waitForTimeout(1000);
      const bare = await page.evaluate(msOfBareRecorder);
      await page.waitForTimeout(1000);
      // With 180 ms from the press and 120 ms for the bare recorder, 60 ms count against the limit
      // of 100. The difference can fall below zero when the bare run was the slower one.
      later.push((await record(page)) - bare);
      await press(page, "Delete the recording");
    }
    report({ name: "a voice note begins, after a bare recorder", ms: partOf(later, 0.5), limitMs: 100 });

    const plays: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      const play = page.getByRole("button", { name: "Play", exact: true });
      await play.waitFor();
      await page.waitForTimeout(1000);
      // Begun but not awaited, because the hook has to be in place before the click.
      const isHeard = page.evaluate(msToSound, "playing" as const);
      await play.click();
      plays.push(await isHeard);
    }
    report({ name: "a voice note plays, after the tap", ms: partOf(plays, 0.5), limitMs: 100 });
  });
}

/** Answers how long after the press the recorder ran. */
async function record(page: Page): Promise<number> {
  const isRecording = page.evaluate(msToSound, "recording" as const);
  await press(page, "Record a voice note"); // a click goes on by itself
  // Lets the recording reach two seconds before the caller sends or deletes it.
  await page.getByLabel("Recording, 0:02").waitFor();
  return isRecording;
}

/** On the page: how long after the next tap sound goes in or out. */
function msToSound(what: "recording" | "playing"): Promise<number> {
  return new Promise((resolve) => {
    let tappedAt = 0;
    const tap = what === "recording" ? "pointerdown" : "pointerup";
    // Listening in the capture phase on the window comes before handlers further down. The event's
    // timeStamp and performance.now() share one clock, so their difference is the delay.
    window.addEventListener(tap, ({ timeStamp }) => (tappedAt = timeStamp), { capture: true, once: true });
    const tell = () => resolve(performance.now() - tappedAt);
    if (what === "recording") {
      const { start } = MediaRecorder.prototype;
      MediaRecorder.prototype.start = function () {
        // The original goes back first. Otherwise the call two lines below would land here again
        // without end, and the hook would outlive its one use.
        MediaRecorder.prototype.start = start;
        this.addEventListener("start", tell, { once: true });
        this.start();
      };
    } else {
      const { play } = HTMLMediaElement.prototype;
      HTMLMediaElement.prototype.play = function () {
        HTMLMediaElement.prototype.play = play;
        this.addEventListener("playing", tell, { once: true });
        return this.play();
      };
    }
  });
}

/** On the page. */
async function msOfBareRecorder(): Promise<number> {
  const beganAt = performance.now();
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
  const recorder = new MediaRecorder(stream, { mimeType: "audio/mp4" });
  await new Promise((resolve) => {
    recorder.onstart = resolve;
    recorder.start();
  });
  // Read before the cleaning up, so that stopping isn't counted. Asking for the microphone is.
  const ms = performance.now() - beganAt;
  recorder.stop();
  // Lets go of the microphone, so the next recording has to ask for it anew.
  for (const track of stream.getTracks()) track.stop();
  return ms;
}
