import type { Page } from "playwright-core";

/** The one in front: screens below it stay in the page. */
export function press(page: Page, name: string) {
  return page.getByRole("button", { name, exact: true }).last().click();
}

export async function say(page: Page, text: string) {
  await page.getByLabel("Message", { exact: true }).fill(text);
  await press(page, "Send");
}
