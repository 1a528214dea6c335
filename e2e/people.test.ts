import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { press, say } from "./testing/pages";
import { signIn } from "./testing/signIn";
import { startApp } from "./testing/startApp";

let app: Awaited<ReturnType<typeof startApp>>;
let ana: Page;
let ben: Page;

beforeAll(async () => {
  app = await startApp();
  app.controls!.seed({ people: 3, chats: 0, messages: 0 });
  [ana, ben] = await Promise.all(
    ["p001", "p002"].map(async (name) => {
      const page = await app.openPhone(name);
      await signIn(page, app.addressOf(name), name);
      return page;
    }),
  );
});
afterAll(() => app.close());

test("a message to a list reaches everybody in their own chat, and so does the answer", async () => {
  const row = (page: Page, name: string) => page.getByRole("button", { name }).last();
  await press(ana, "New chat");
  await row(ana, "Broadcast lists").click();
  await press(ana, "New broadcast list");
  await ana.getByLabel("List name").fill("Family");
  for (const name of ["Person 2", "Person 3"]) await ana.getByRole("checkbox", { name }).click();
  const create = ana.getByRole("button", { name: "Create list (2)" });
  await create.evaluate((button) => {
    for (let taps = 0; taps < 2; taps++) (button as HTMLElement).click();
  });
  await ana.getByLabel("Message to the list").fill("Dinner on Sunday?");
  await press(ana, "Back");
  await row(ana, "Family").click(); // what was written is still there
  app.controls!.rule({ match: "POST /conversations/direct", times: 2, outcome: { fail: "internal" } });
  await press(ana, "Send to the list"); // reaches nobody, and the words stay
  await press(ana, "Send to the list");
  await ana.getByText("Sent to 2 chats", { exact: true }).waitFor();

  await row(ben, "Person 1").click();
  await ben.getByText("Dinner on Sunday?").last().waitFor();
  await say(ben, "I bring the soup");
  await ana.goto(`${app.addressOf("p001")}/chats`);
  await ana.getByText("I bring the soup").first().click();
  await ana.getByRole("button", { name: "Person 2, details" }).waitFor(); // fails if there are two
  await ana.getByText("Dinner on Sunday?").last().waitFor();

  await ana.goto(`${app.addressOf("p001")}/broadcast`);
  await row(ana, "Family").waitFor();
  expect(await ana.getByRole("button", { name: "Family" }).count()).toBe(1);
});

test("a cover that is still on its way stays when no other picture is picked", async () => {
  await ana.goto(`${app.addressOf("p001")}/profile/edit`);
  let letThrough = () => {};
  const pause = new Promise<void>((resolve) => {
    letThrough = resolve;
  });
  await ana.route("**/v1/media", async (route) => {
    await pause;
    await route.continue();
  });
  const photo = { name: "a.jpg", mimeType: "image/jpeg", buffer: await ana.screenshot({ type: "jpeg" }) };
  const choosing = ana.waitForEvent("filechooser");
  await press(ana, "Add a cover");
  await (await choosing).setFiles(photo);

  const choosingAgain = ana.waitForEvent("filechooser");
  await press(ana, "Change cover");
  await (await choosingAgain).element().dispatchEvent("cancel");
  const save = ana.getByRole("button", { name: "Save" });
  await ana.evaluate(() => new Promise((resolve) => setTimeout(resolve, 100))); // for what must not happen
  expect(await save.isDisabled()).toBe(true);
  letThrough();
  await save.click();
  await ana.getByText("Profile saved").waitFor();
  expect(app.controls!.state({ table: "blobs" })).toHaveLength(1);
});
