/*
 * Checks in a browser page that a half-written text, a correction or a form is still there after
 * its screen was left. One app and one page are shared, and the tests build on each other:
 * messages sent in one are edited in the next, and each expects to start inside the chat with
 * Person 2. The checks read the message field, often through a poll, because a stored text may
 * appear a moment after the field does.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { press, row, say, startGroup } from "./testing/pages";
import { signIn } from "./testing/signIn";
import { startApp } from "./testing/startApp";

let app: Awaited<ReturnType<typeof startApp>>;
let page: Page;

/**
 * The exact label keeps out the "Message options: …" buttons of the messages. It finds the field
 * anew at each call, so it works across reloads and changes of chat.
 */
const field = () => page.getByLabel("Message", { exact: true });

beforeAll(async () => {
  app = await startApp();
  app.controls!.seed({ people: 2, chats: 1, messages: 1 });
  page = await app.openPhone("ana");
  await signIn(page, app.addressOf("ana"), "p001");
  await row(page, "Person 2").click();
});
afterAll(() => app.close());

test("a text for later stays in the chat when its sheet is closed", async () => {
  await press(page, "Attach");
  await press(page, "Send later");
  const sheet = page.getByRole("dialog");
  // The sheet has a field with the same label as the chat, so it is looked up inside the dialog.
  await sheet.getByLabel("Message", { exact: true }).fill("Happy birthday!");
  await page.mouse.click(200, 20); // beside it
  await sheet.waitFor({ state: "detached" });
  expect(await field().inputValue()).toBe("Happy birthday!");
  // A reload empties the page's memory, so the text can only come back from where it was stored.
  await page.reload();
  await expect.poll(() => field().inputValue()).toBe("Happy birthday!");
});

test("a correction outlasts a look into another chat, and so does the draft behind it", async () => {
  await field().fill("");
  await say(page, "See you at nne");
  // Written before Edit is pressed, so that the correction has a draft to push aside and give
  // back.
  await field().fill("By the boats");
  await page.getByLabel("Message options: See you at nne").click();
  await press(page, "Edit");
  await field().fill("See you at nine, at");
  await page.goBack();
  await row(page, "Person 2").click();
  await page.getByText("Edit message").waitFor();
  expect(await field().inputValue()).toBe("See you at nine, at");

  await press(page, "Cancel editing");
  await expect.poll(() => field().inputValue()).toBe("By the boats");
  // Leaves and returns once more: the cancelled correction must not be brought back, while the
  // draft must.
  await page.goBack();
  await row(page, "Person 2").click();
  await expect.poll(() => field().inputValue()).toBe("By the boats");
  expect(await page.getByText("Edit message").count()).toBe(0);
});

test("whoever turns to another message comes back to no correction of the first one", async () => {
  await field().fill("");
  await say(page, "The other one");
  // This message still has its old text, because the test above cancelled its correction.
  await page.getByLabel("Message options: See you at nne").click();
  await press(page, "Edit");
  await field().fill("See you at ten");
  await page.getByLabel("Message options: The other one").click();
  await press(page, "Edit");
  // Turning to the second message drops the changed text of the first. The second is left as it
  // opened, so on return neither is expected, only an empty field.
  await expect.poll(() => field().inputValue()).toBe("The other one");
  await page.goBack();
  await row(page, "Person 2").click();
  await expect.poll(() => field().inputValue()).toBe("");
  expect(await page.getByText("Edit message").count()).toBe(0);
});

test("a correction ends with its message, and the draft comes back", async () => {
  await say(page, "Forget it");
  await field().fill("Half a thought");
  await page.getByLabel("Message options: Forget it").click();
  await press(page, "Edit");
  await field().fill("Forget it all");
  // The message is deleted while its own correction is open in the field, which leaves that
  // correction without anything to correct.
  await page.getByLabel("Message options: Forget it").click();
  await press(page, "Delete for everyone");
  await press(page, "Delete");
  await expect.poll(() => field().inputValue()).toBe("Half a thought");
  expect(await page.getByText("Edit message").count()).toBe(0);
});

test("a text that is too long is taken whole, and goes out once it fits", async () => {
  // Ten characters 500 times are 5000, and trimming the last space leaves 4999. That is 999 more
  // than the 4000 that may be sent.
  const recipe = "Two eggs. ".repeat(500).trim();
  await field().fill("");
  await field().focus();
  // Puts the whole text in at once, as pasting does, instead of key by key.
  await page.keyboard.insertText(recipe);
  expect(await field().inputValue()).toBe(recipe);
  await page.getByLabel("999 characters too long").waitFor();
  // Enter may neither send the text nor cut it while it is too long.
  await page.keyboard.press("Enter");
  expect(await field().inputValue()).toBe(recipe);

  // Exactly 4000 characters, the longest text that should still go out.
  await field().fill(recipe.slice(0, 4000));
  await press(page, "Send");
  await expect.poll(() => field().inputValue()).toBe("");
});

test.each([
  ["Poll", "Question", "Where do we eat?"],
  ["Countdown", "What are we counting down to?", "The harbour"],
  ["Meetup", "What's the plan?", "Tacos at Luna"],
])("%s opens again as it was left", async (entry, label, text) => {
  const open = async () => {
    await press(page, "Attach");
    await press(page, entry);
    return page.getByLabel(label, { exact: true }).last();
  };
  const written = await open();
  await written.fill(text);
  // The countdown is closed by Escape and the other two by a step back. The end of the test does
  // the same again, so that the next entry starts from the chat.
  if (entry === "Countdown") await page.keyboard.press("Escape");
  else await page.goBack();
  // The old field has to be gone before the entry is opened again, or its text could be read in
  // place of the restored one.
  await written.waitFor({ state: "detached" });
  expect(await (await open()).inputValue()).toBe(text);
  if (entry === "Countdown") await page.keyboard.press("Escape");
  else await page.goBack();
});

test("whoever is mentioned in a text for later is still mentioned when it goes out", async () => {
  await page.goBack();
  await startGroup(page, "Crew", "Person 2");
  await field().pressSequentially("Dinner at eight, @Per");
  // This Enter picks the suggested name and doesn't send the message.
  await page.keyboard.press("Enter"); // leaves a space behind the name
  await press(page, "Attach");
  await press(page, "Send later");
  // Listens before the press that sends the request, which could otherwise be over too soon to be
  // seen.
  const request = page.waitForRequest(
    (asked) => asked.method() === "POST" && asked.url().includes("schedule"),
  );
  await page.getByRole("button", { name: /^In 3 hours/ }).click();
  // The default applies when there are no mentions beside the content. It can use `content`
  // because that is unpacked first.
  const { content, mentions = content.mentions } = (await request).postDataJSON(); // sealed, it stands beside it
  expect(mentions).toHaveLength(1);
});
