import { beforeAll, expect, test } from "vitest";
import { holdToEar, pressInSmallWindow, showSmall } from "./native/callDevice";
import type { Person } from "./testing/Person";
import { startWith } from "./testing/startPhones";

const [, ana, ben] = await startWith("Ana", "Ben");
beforeAll(async () => {
  await ana.press("New chat");
  await ana.press(/^Ben /);
});

test("the caller hears it ring, and no cheek presses anything, unless the loudspeaker is on", async () => {
  const { callDevice } = ana.phone;
  await ana.press("Voice call");
  await ana.answer("the microphone", true);
  await expect.poll(() => callDevice.playsRingback).toBe(true);
  await ben.press("Accept call");
  await ben.answer("the microphone", true);
  await expect.poll(() => callDevice.playsRingback).toBe(false);

  await expect.poll(() => callDevice.feelsEar).toBe(true);
  holdToEar(ana.phone, true);
  expect(callDevice.isDark).toBe(true);
  holdToEar(ana.phone, false);
  expect(callDevice.isDark).toBe(false);
  await ana.press("Speaker");
  await expect.poll(() => callDevice.feelsEar).toBe(false);
  await ana.press("Speaker");
  await expect.poll(() => callDevice.feelsEar).toBe(true);
  holdToEar(ana.phone, true);
  await ben.press("End");
  await expect.poll(() => [callDevice.feelsEar, callDevice.isDark]).toEqual([false, false]);
});

test("a video call goes into its small window and back, and ends from there", async () => {
  await ana.press("Video call");
  await ana.answer("the camera", true);
  await ben.press("Accept call");
  await ben.answer("the camera", true);
  await ana.see("Unmute");
  const { phone } = ana;
  await expect.poll(() => titles(phone.callDevice)).toEqual(["Unmute", "End call"]);
  const { screen } = phone.app;
  const facesOfBen = () => screen.all().filter(({ props }) => props.text === "B").length;
  const onPage = facesOfBen();
  phone.leave();
  showSmall(phone, true);
  await expect.poll(facesOfBen).toBe(onPage + 1); // above the page
  showSmall(phone, false);
  phone.open();
  await expect.poll(facesOfBen).toBe(onPage);

  phone.leave();
  showSmall(phone, true);
  pressInSmallWindow(phone, "End call");
  await ben.see(/Video call · /);
  await expect.poll(() => phone.callDevice.isSmall).toBe(false);
});

function titles({ window }: Person["phone"]["callDevice"]) {
  return window?.actions.map(({ title }) => title);
}
