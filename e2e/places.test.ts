/*
 * Drives two pages, Ana's and Ben's, through live location sharing, a meetup, sending a place and
 * the map's stop button. Both pages live in `ana` and `ben` for the whole run, so the tests depend
 * on their order: each one starts on the screens and in the "Walk" group that the one before it
 * left. Positions are faked through the browser context, and what one person does is checked on
 * the other's page or in the server's tables.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { atRest } from "./testing/atRest";
import { press, row, startGroup } from "./testing/pages";
import { register } from "./testing/signIn";
import { startApp } from "./testing/startApp";

let app: Awaited<ReturnType<typeof startApp>>;
let [ana, ben]: Page[] = [];

beforeAll(async () => {
  app = await startApp();
  [ana, ben] = await Promise.all(
    ["Ana", "Ben"].map(async (name) => {
      const page = await app.openPhone(name.toLowerCase());
      await page.context().grantPermissions(["geolocation"]);
      await goTo(page, 52.52);
      await register(page, app.addressOf(name.toLowerCase()), name);
      return page;
    }),
  );
});
afterAll(() => app.close());

/**
 * The hook above may use this const because its body runs only after the whole module has been
 * evaluated. Only the latitude varies, so a move shows on a map as a change of height alone.
 */
const goTo = (page: Page, latitude: number) =>
  page.context().setGeolocation({ latitude, longitude: 13.4, accuracy: 20 });
const markerOf = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).last();
const heightOf = async (page: Page, name: string) => (await markerOf(page, name).boundingBox())!.y;

test("one shares and the other sees them move, also after the page was closed, and they meet", async () => {
  await startGroup(ana, "Walk", "Ben");
  await press(ana, "Chat map");
  await press(ana, "Share for 1 hour");
  await ana.getByText("Sharing your live location").first().waitFor();

  await row(ben, "Walk").click();
  await press(ben, "Ana is sharing live. Open the map");
  await markerOf(ben, "Ana").waitFor();
  const before = await atRest(() => heightOf(ben, "Ana"));

  // The context outlives its page, so the position can still be set through the closed one. Ana
  // moves while no page of hers is open, and Ben can learn of it only from the page opened next.
  await ana.close();
  await goTo(ana, 52.523);
  ana = await app.openPhone("ana");
  // North is up, so a marker that went north has a smaller y. The 20 pixels keep a slight jitter
  // from passing as the move from 52.52 to 52.523.
  await expect.poll(() => heightOf(ben, "Ana")).toBeLessThan(before - 20);

  await row(ana, "Walk").click();
  await press(ana, "Attach");
  await press(ana, "Meetup");
  await ana.getByLabel("What's the plan?").fill("Tacos");
  await press(ana, "In 30 min");
  await press(ana, "Send meetup");
  await press(ben, "Back");
  await ben.getByRole("button", { name: "Going", exact: true }).click();
  await ben.getByRole("button", { name: "See it on the map" }).click();
  await ben.getByText("Directions").waitFor();
  // Ben now stands at the very point where Ana is, which her button counts.
  await goTo(ben, 52.523);
  await ana.getByRole("button", { name: "I'm here, 1", exact: true }).waitFor();

  const { controls } = app;
  // The server may keep no position once they have met. The pattern 52.5 covers both latitudes
  // used so far, 52.52 and 52.523.
  expect(controls!.state({ table: "positions" })).toEqual([]);
  expect(JSON.stringify(controls!.state({ table: "live_shares" }))).not.toMatch(/52\.5|"lat"/);
});

test("a place is sent once, though the device takes a while to find it", async () => {
  await press(ben, "Back"); // on the map, and while one shares, the place is known already
  await ben.evaluate(() => {
    const { geolocation } = navigator;
    // Bound, because the browser's own method throws when called without its object.
    const find = geolocation.getCurrentPosition.bind(geolocation);
    const asked = Object.assign(window, { asked: [] as (() => void)[] }).asked;
    // Each search is put in a queue instead of being started, and the queue hangs on `window` so
    // that a later `evaluate` can reach it.
    geolocation.getCurrentPosition = (...listeners) => void asked.push(() => find(...listeners));
  });
  // The second round begins while the first search still has no answer, so it has to join that
  // search instead of starting another.
  for (let tap = 0; tap < 2; tap++) {
    await press(ben, "Attach");
    await press(ben, "Location");
    await ben.getByText("Sending…").waitFor();
    await ben.getByText("Sending…").waitFor({ state: "detached" });
  }
  const found = await ben.evaluate(() => {
    const { asked } = window as unknown as { asked: (() => void)[] };
    // Removes the replacement from the object itself, which uncovers the prototype's method again.
    Reflect.deleteProperty(navigator.geolocation, "getCurrentPosition");
    for (const answer of asked) answer();
    return asked.length;
  });
  expect(found).toBe(1);
  const sent = () => app.controls!.state({ table: "messages" }) as { kind: string }[];
  await expect.poll(() => sent().filter(({ kind }) => kind === "location").length).toBe(1);
});

test("a friend's pin below the panel takes no press meant for its buttons", async () => {
  await goTo(ben, 52.53);
  await press(ben, "Chat map");
  await press(ben, "Share for 15 min");
  await press(ana, "Chat map");
  await markerOf(ana, "Ben").waitFor();

  const stop = ana.getByRole("button", { name: "Stop sharing" });
  const middleOf = async (button: typeof stop) => {
    const { x, y, width, height } = (await button.boundingBox())!;
    return { x: x + width / 2, y: y + height / 2 };
  };
  // Drags the map by the way from pin to button and tells whether they had met before this drag.
  // With the pin at (200, 300) and the button at (180, 600), the mouse goes from (150, 250) to
  // (130, 550) and the answer is false; the next poll measures almost no distance and answers
  // true.
  const isBelow = async () => {
    const [pin, button] = [await middleOf(markerOf(ana, "Ben")), await middleOf(stop)];
    await ana.mouse.move(150, 250);
    await ana.mouse.down();
    await ana.mouse.move(150 + button.x - pin.x, 250 + button.y - pin.y, { steps: 5 });
    await ana.mouse.up();
    return Math.hypot(button.x - pin.x, button.y - pin.y) < 8;
  };
  await expect.poll(isBelow).toBe(true);
  const { x, y } = await middleOf(stop);
  // A click at bare coordinates goes to whatever lies on top there, so a pin above the button
  // would take it.
  await ana.mouse.click(x, y);
  await ana.getByText("Stopped sharing your location").waitFor();
});
