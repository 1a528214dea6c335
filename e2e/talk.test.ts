/*
 * Leads Ana and Ben, each on a phone, and Ana's second device through one long conversation in
 * real pages. One page usually acts while another waits for what should arrive there. The tests
 * share the pages and the chat and have to run in this order: the answer written in one is edited,
 * reacted to and dragged in the next ones, and drafts and open screens carry over. Messages are
 * found by the label that holds their text, so waiting for a new text also proves that an edit has
 * arrived.
 */
import type { Locator, Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { clickTwice, fingerOn } from "./testing/finger";
import { press, say, startChat, startGroup } from "./testing/pages";
import { register, signInAgain } from "./testing/signIn";
import { startApp } from "./testing/startApp";

let app: Awaited<ReturnType<typeof startApp>>;
let ana: Page;
let ben: Page;
let tablet: Page;

beforeAll(async () => {
  app = await startApp();
  ana = await app.openPhone("ana");
  ben = await app.openPhone("ben");
  // The recovery phrase is kept because the tablet can unlock Ana's existing keys only with it.
  const phrase = await register(ana, app.addressOf("ana"), "Ana");
  await register(ben, app.addressOf("ben"), "Ben");
  tablet = await app.openPhone("ana-tablet");
  await signInAgain(tablet, app.addressOf("ana-tablet"), "ana", phrase);

  await startChat(ana, "Ben");
  await say(ana, "Are you coming on Saturday?");
  await openChat(ben, "Ana");
});
afterAll(() => app.close());

test("the Tab key leads from the field past the messages to the header", async () => {
  await ana.getByText("Messages here are end-to-end encrypted.").waitFor();
  await ana.getByLabel("Message", { exact: true }).focus();
  const passed = new Set<string | null>();
  // Gathers the labels on the way instead of counting stops, so more controls in between do no
  // harm as long as the header comes within twelve presses.
  for (let presses = 0; presses < 12; presses++) {
    await ana.keyboard.press("Shift+Tab");
    passed.add(await ana.evaluate(() => document.activeElement?.getAttribute("aria-label") ?? null));
  }
  expect([...passed]).toContain("Ben, details");
});

test("each sees what the other answers, changes, marks and takes back", async () => {
  await choose(ben, "Are you coming on Saturday?", "Reply");
  await say(ben, "Yes, at nne");
  await message(ana, "Yes, at nne").waitFor();

  await choose(ben, "Yes, at nne", "Edit");
  await ben.getByLabel("Message", { exact: true }).fill("Yes, at nine");
  await press(ben, "Save edit");
  await message(ana, "Yes, at nine").waitFor();

  await choose(ana, "Yes, at nine", "React 👍");
  await ben.getByRole("button", { name: /👍/ }).waitFor();
  await choose(ana, "Yes, at nine", "Pin for everyone");
  await ben.getByRole("button", { name: "Pinned message: Yes, at nine" }).waitFor();

  await say(ben, "Oops, wrong chat");
  // Ana is answering the message while Ben deletes it, so its text stands twice on her screen, and
  // both have to go.
  await choose(ana, "Oops, wrong chat", "Reply");
  await choose(ben, "Oops, wrong chat", "Delete for everyone");
  await press(ben, "Delete");
  await expect.poll(() => ana.getByText("Oops, wrong chat").count()).toBe(0); // nor over the field
  await press(ana, "Cancel reply");
});

test("a finger holds a message for its options, taps it twice for a heart, and drags it to answer", async () => {
  const finger = await fingerOn(ana);
  // Measured anew before every gesture, since the message may have moved in the meantime. The
  // point lies 20 to the right of and 10 below the text's corner.
  const place = async () => {
    const text = ana.locator("[data-message]").getByText("Yes, at nine");
    await text.click({ trial: true }); // where somebody has just tapped, the next tap may not count yet
    const box = await text.boundingBox();
    return { x: box!.x + 20, y: box!.y + 10 };
  };
  await finger.hold(await place(), 500);
  await ana.getByText("Copy", { exact: true }).waitFor();
  await ana.keyboard.press("Escape");
  await ana.getByText("Copy", { exact: true }).waitFor({ state: "detached" });

  const heart = ben.getByRole("button", { name: /❤/ });
  // For a moment after the options have closed, a tap where one was chosen may not count.
  const giveHeart = async () => {
    await finger.tapTwice(await place());
    // Turns a heart that does not come within five seconds into false instead of an error, so that
    // poll has a value to compare.
    return heart.waitFor({ timeout: 5000 }).then(
      () => true,
      () => false,
    );
  };
  await expect.poll(giveHeart).toBe(true);

  await finger.drag(await place(), { x: 0, y: 60 }); // scrolls
  expect(await ana.getByText("Reply to Ben").count()).toBe(0);
  await finger.drag(await place(), { x: 100, y: 0 });
  await ana.getByText("Reply to Ben").waitFor();
  await press(ana, "Cancel reply");
});

test("who saves an edit by a double tap or a long press of a key does not send the draft that waited", async () => {
  const field = ben.getByLabel("Message", { exact: true });
  await field.fill("I have to tell you something");
  await choose(ben, "Yes, at nine", "Edit");
  await field.fill("Yes, at ten");
  // Once the edit is saved, the waiting draft returns to the field, and a second click that
  // counted as Send would send it. The draft still being in the field shows that it did not.
  await clickTwice(ben.getByRole("button", { name: "Save edit" }));
  await message(ana, "Yes, at ten").waitFor();
  expect(await field.inputValue()).toBe("I have to tell you something");

  await choose(ben, "Yes, at ten", "Edit");
  await ben.locator("[aria-label=Message]:focus").waitFor(); // the menu hands it to the message first
  await field.fill("Yes, at eleven");
  await ben.keyboard.down("Enter");
  // Leaves time for the edit to be saved and the draft to return before the key repeats, which is
  // when a repeated Enter could send it.
  await ben.waitForTimeout(600);
  await ben.keyboard.down("Enter"); // still held: it repeats
  await ben.keyboard.up("Enter");
  await message(ana, "Yes, at eleven").waitFor();
  expect(await field.inputValue()).toBe("I have to tell you something");
});

test("who comes back to a draft goes on where it ended", async () => {
  const field = ben.getByLabel("Message", { exact: true });
  await field.fill("I have to");
  await ben.goBack();
  await openChat(ben, "Ana");
  await expect.poll(() => field.evaluate((element) => element === document.activeElement)).toBe(true);
  // Typed by keyboard and not filled in, so the letters land at the cursor: with the cursor at the
  // start, the field would read " goI have to".
  await ben.keyboard.type(" go");
  expect(await field.inputValue()).toBe("I have to go");
});

test("the second tap of a double one means the button, not what has opened in its place", async () => {
  await tapTwice(ana.getByRole("button", { name: "Stickers" }));
  await press(ana, "Send Hi sticker");
  await message(ben, "👋 Sticker").waitFor();
  // One sticker, from the press by name: had the second tap counted, it could have sent another.
  expect(await ben.getByLabel(/^Message options: .* Sticker$/).count()).toBe(1);

  await ana.getByLabel("Message", { exact: true }).fill("Good night");
  await ana.getByRole("button", { name: "Send", exact: true }).click({ button: "right" });
  await tapTwice(ana.getByRole("button", { name: "Pick a day and time" }));
  await press(ana, "15 minutes later");
  await ana.getByRole("button", { name: /^Send · Tomorrow/ }).waitFor();
  await ana.keyboard.press("Escape");

  // Anywhere else a press counts, however quick the hand is.
  await tapTwice(ana.getByRole("button", { name: "Attach" }), "Countdown");
  await ana.getByLabel("What are we counting down to?").waitFor();
  await ana.keyboard.press("Escape");
  await ana.getByLabel("Message", { exact: true }).fill("");
});

test("a message counts as read once somebody looks", async () => {
  await look(ana, false);
  await say(ben, "Are you there?");
  await message(ana, "Are you there?").waitFor();
  await ben.getByLabel(/^You, .*Delivered$/).waitFor();
  // Half a second in which a wrong "read" would have time to show up. Ana has the chat open, but
  // her window is not in use.
  await ben.waitForTimeout(500);
  expect(await ben.getByLabel(/^You, .*Delivered$/).count()).toBe(1);
  await look(ana, true);
  await ben.getByLabel(/^You, .*Delivered$/).waitFor({ state: "detached" });
});

test("what was written without a connection arrives once and in order", async () => {
  const texts = ["I am on the train", "No signal in the tunnel", "Now we are out"];
  const people = app.controls!.state({ table: "users" }) as { id: string; username: string }[];
  app.controls!.drop({ userId: people.find(({ username }) => username === "ben")!.id, refuseMs: 3000 });
  for (const text of texts) await say(ben, text);
  // The last text is enough to wait for, because the check below covers the order. Had the second
  // come twice, the last three rows would be second, second, third and would not match.
  await message(ana, texts[2]).waitFor();
  const shown = await ana
    .getByLabel(/^Message options: /)
    .evaluateAll((rows) => rows.map((row) => row.ariaLabel));
  expect(shown.slice(-3)).toEqual(texts.map((text) => `Message options: ${text}`));
});

test("what one device has read is read on the other", async () => {
  // Waits for the newest text first: before it arrives, a row without "unread" would prove
  // nothing.
  await tablet.getByRole("button", { name: /^Ben .*Now we are out/ }).waitFor();
  await tablet.getByRole("button", { name: /^Ben .*unread/ }).waitFor({ state: "detached" });
});

test("a message for later goes out at its time, and once, though the answer got lost", async () => {
  app.controls!.rule({ match: "POST /conversations/{id}/scheduled", outcome: "lose" });
  await ana.getByLabel("Message", { exact: true }).fill("Good morning");
  await ana.getByRole("button", { name: "Send", exact: true }).click({ button: "right" });
  const tomorrow = ana.getByRole("button", { name: /^Tomorrow morning/ });
  await tomorrow.click();
  // Some browsers ask again by themselves.
  const outcome = ana.getByText(/^(Will send|Could not reach|Not allowed)/);
  // If the browser has repeated the lost request by itself, the page already says "Will send".
  // Otherwise Ana chooses the same time again, which must not make a second message.
  if (!(await outcome.textContent())!.startsWith("Will")) {
    await tomorrow.click();
    await ana.getByText(/^Will send/).waitFor();
  }
  // Eight days, 691,200,000 ms, lie well beyond tomorrow morning.
  app.controls!.clock(8 * 24 * 60 * 60 * 1000);
  await message(ben, "Good morning").waitFor();
  expect(await message(ben, "Good morning").count()).toBe(1);
});

test("both phones show the same security code", async () => {
  const [hers, his] = await Promise.all([securityCode(ana, "Ben"), securityCode(ben, "Ana")]);
  expect(hers).toBe(his);
  // securityCode has left Ana on the screen with the code, where this button is.
  await press(ana, "They match: mark as verified");
  await ana.getByText("You verified Ben").waitFor();
});

test("a group names somebody, who finds it at once", async () => {
  await ana.goto(`${app.addressOf("ana")}/chats`);
  await startGroup(ana, "Hike", "Ben");
  await ana.getByLabel("Message", { exact: true }).pressSequentially("Bring the map, @b");
  await press(ana, "Mention Ben");
  await press(ana, "Send");

  await ben.goto(`${app.addressOf("ben")}/chats`);
  await ben.getByRole("button", { name: /^Hike .*Mentions you/ }).click();
  await message(ben, "Bring the map, @Ben").waitFor();
});

async function securityCode(page: Page, name: string) {
  await press(page, `${name}, details`);
  await page.getByRole("button", { name: /^Encryption/ }).click();
  return page.getByLabel(/^Security code: /).getAttribute("aria-label");
}

/** Taps it, and again as soon as another button lies there, or in that moment the button of this name. */
async function tapTwice(button: Locator, second?: string) {
  // Runs wholly inside the page, because a round trip between the taps could miss the moment in
  // which the new button appears.
  await button.evaluate(async (first: HTMLElement, name) => {
    const middleOf = (element: Element) => {
      const { x, y, width, height } = element.getBoundingClientRect();
      return { clientX: x + width / 2, clientY: y + height / 2 };
    };
    const place = middleOf(first);
    const liesThere = (other: Element) => {
      const { x, y, right, bottom } = other.getBoundingClientRect();
      const { clientX, clientY } = place;
      // Strictly inside: a button from x 100 to 140 is tapped at 120, and another that begins
      // exactly at 120 does not count as lying there.
      const isUnder = x < clientX && clientX < right && y < clientY && clientY < bottom;
      return other !== first && other.ariaLabel !== "Close" && isUnder;
    };
    const isMeant = (other: Element) => (name ? other.ariaLabel === name : liesThere(other));
    const tap = (element: Element, at: typeof place) => {
      const touch = { ...at, bubbles: true, cancelable: true, detail: 1 };
      for (const part of ["pointerdown", "pointerup", "click"]) {
        element.dispatchEvent(new PointerEvent(part, touch));
      }
    };
    tap(first, place);
    const found = () => [...document.querySelectorAll("[role=dialog] [role=button]")].find(isMeant);
    // Looks once per frame, to tap as early as possible. It has no limit of its own if no such
    // button comes.
    while (!found()) await new Promise(requestAnimationFrame);
    // With a name, the tap goes to the middle of that button. Without one it stays at the first
    // place and hits whatever is on top there, which may be an element inside the button.
    if (name) tap(found()!, middleOf(found()!));
    else tap(document.elementFromPoint(place.clientX, place.clientY)!, place);
  }, second);
}

/** Windows that stand beside each other can all be seen, but one alone is in use. */
function look(page: Page, isLooking: boolean) {
  return page.evaluate((isInUse) => {
    // The event alone would not do for code that asks document.hasFocus, so both change together.
    // The replacement lasts until the page loads anew.
    document.hasFocus = () => isInUse;
    window.dispatchEvent(new Event(isInUse ? "focus" : "blur"));
  }, isLooking);
}

function openChat(page: Page, name: string) {
  // The space after the name keeps "Ana" from matching a longer name that begins the same. The
  // name goes into the pattern unescaped, so it must hold no special characters.
  return page.getByRole("button", { name: new RegExp(`^${name} `) }).click();
}

function message(page: Page, text: string) {
  return page.getByLabel(`Message options: ${text}`, { exact: true });
}

async function choose(page: Page, text: string, action: string) {
  await message(page, text).click();
  await press(page, action);
}
