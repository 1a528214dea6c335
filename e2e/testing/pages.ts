import type { Page } from "playwright-core";

/** The one in front: screens below it stay in the page. */
export function press(page: Page, name: string) {
  return page.getByRole("button", { name, exact: true }).last().click();
}

/** In the question that comes up, when what was pressed for it has the same name. */
export function confirm(page: Page, name: string) {
  const question = page.getByRole("dialog").filter({ has: page.getByRole("button", { name: "Cancel" }) });
  return question.getByRole("button", { name, exact: true }).click();
}

/** The browser's own button. Where it only closes something in the page, playwright waits for another one in vain. */
export function goBack(page: Page) {
  page.goBack().catch(() => {});
}

export async function say(page: Page, text: string) {
  await page.getByLabel("Message", { exact: true }).fill(text);
  await press(page, "Send");
}

/** A chat or a person, by what a screen reader says. */
export function row(page: Page, name: string) {
  return page.getByRole("button", { name: new RegExp(`^${name} `) });
}

/** Picks somebody on the page "New chat", never the chat with them in the list below it. */
export async function startChat(page: Page, friend: string) {
  await press(page, "New chat");
  await page.getByRole("button", { name: new RegExp(`^${friend} @`) }).click();
}

export async function startGroup(page: Page, name: string, ...friends: string[]) {
  await press(page, "New chat");
  await page.getByRole("button", { name: /^New group/ }).click();
  await page.getByLabel("Group name").fill(name);
  for (const friend of friends)
    await page.getByRole("checkbox", { name: new RegExp(`^${friend}\\b`) }).click();
  await press(page, `Create group (${friends.length})`);
}

/** The controls of a call leave its pictures alone until the mouse moves. */
export async function pressInCall(page: Page, name: string) {
  await page.mouse.move(200, 300);
  await page.mouse.move(210, 310);
  await press(page, name);
}

/** Runs in the page: the finger is on its way to something else when this button comes. */
export function tapWhereItComes(name: string) {
  return new Promise<void>((done) => {
    const tap = (button: Element) => {
      const { x, y, width, height } = button.getBoundingClientRect();
      const hit = document.elementFromPoint(x + width / 2, y + height / 2);
      hit?.dispatchEvent(new MouseEvent("click", { bubbles: true }));
      done();
    };
    const watcher = new MutationObserver(() => {
      const buttons = [...document.querySelectorAll("[role=button], button")];
      // A text may follow an icon.
      const button = buttons.find((one) =>
        one.ariaLabel ? one.ariaLabel === name : one.textContent.endsWith(name),
      );
      if (!button) return;
      watcher.disconnect();
      setTimeout(tap, 300, button);
    });
    watcher.observe(document.body, { childList: true, subtree: true });
  });
}

/** Runs in the page: the finger is on its way to this button when that goes. */
export function tapWhereItWas(name: string) {
  return new Promise<void>((done) => {
    const buttons = [...document.querySelectorAll("[role=button], button")];
    const button = buttons.find((one) => one.ariaLabel === name)!;
    const { x, y, width, height } = button.getBoundingClientRect();
    const tap = () => {
      const hit = document.elementFromPoint(x + width / 2, y + height / 2);
      hit?.dispatchEvent(new MouseEvent("click", { bubbles: true }));
      done();
    };
    const watcher = new MutationObserver(() => {
      if (button.isConnected) return;
      watcher.disconnect();
      setTimeout(tap, 300);
    });
    watcher.observe(document.body, { childList: true, subtree: true });
  });
}
