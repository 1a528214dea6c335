import { afterAll, beforeAll, expect, test } from "vitest";
import { press, say } from "./testing/pages";
import { signIn } from "./testing/signIn";
import { startApp } from "./testing/startApp";

let app: Awaited<ReturnType<typeof startApp>>;

beforeAll(async () => {
  app = await startApp();
  app.controls!.seed({ people: 3, chats: 0, messages: 0 });
});
afterAll(() => app.close());

test("a message to a list reaches everybody in their own chat, and so does the answer", async () => {
  const [ana, ben] = await Promise.all(
    ["p001", "p002"].map(async (name) => {
      const page = await app.openPhone(name);
      await signIn(page, app.addressOf(name), name);
      return page;
    }),
  );
  const row = (page: typeof ana, name: string) => page.getByRole("button", { name }).last();
  await press(ana, "New chat");
  await row(ana, "Broadcast lists").click();
  await press(ana, "New broadcast list");
  await ana.getByLabel("List name").fill("Family");
  await row(ana, "Person 2").click();
  await row(ana, "Person 3").click();
  await press(ana, "Create list (2)");
  await ana.getByLabel("Message to the list").fill("Dinner on Sunday?");
  await press(ana, "Send to the list");
  await ana.getByText("Sent to 2 chats", { exact: true }).waitFor();

  await row(ben, "Person 1").click();
  await ben.getByText("Dinner on Sunday?").last().waitFor();
  await say(ben, "I bring the soup");
  await ana.goto(`${app.addressOf("p001")}/chats`);
  await ana.getByText("I bring the soup").first().click();
  await ana.getByText("Dinner on Sunday?").last().waitFor();
  expect(await ana.getByRole("button", { name: "Person 2, details" }).count()).toBe(1);
});
