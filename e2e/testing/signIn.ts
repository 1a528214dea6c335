import type { Page } from "playwright-core";
import { press } from "./pages";

const PASSWORD = "password";

/** Signs in somebody from the service's seeds, up to the chats. Makes the account's keys on the way. */
export async function signIn(page: Page, address: string, username: string): Promise<string> {
  await logIn(page, address, username);
  return createKeys(page);
}

/** A newcomer, from the invite to the chats. */
export async function register(page: Page, address: string, displayName: string): Promise<string> {
  await createAccount(page, address, displayName);
  return createKeys(page);
}

/** Only up to the key gate. */
export async function createAccount(page: Page, address: string, displayName: string) {
  await page.goto(`${address}/register`);
  await page.getByLabel("Invite code").fill("BV-PLAY-2345");
  await page.getByLabel("Username").fill(displayName.toLowerCase());
  await page.getByLabel("Display name").fill(displayName);
  await page.getByLabel("Password", { exact: true }).fill(PASSWORD);
  await press(page, "Create account");
}

/** One more device of somebody who has keys already. */
export async function signInAgain(page: Page, address: string, username: string, phrase: string) {
  await logIn(page, address, username);
  await page.getByLabel("Recovery phrase", { exact: true }).fill(phrase);
  await press(page, "Unlock");
  await press(page, "Start chatting");
}

/** With the password alone, in place of the keys that the account has. */
export async function startOver(page: Page, address: string, username: string) {
  await logIn(page, address, username);
  await press(page, "I don't have my recovery phrase");
  await press(page, "Start over");
  await createKeys(page);
}

async function logIn(page: Page, address: string, username: string) {
  await page.goto(`${address}/login`);
  await page.getByLabel("Username").fill(username);
  await page.getByLabel("Password", { exact: true }).fill(PASSWORD);
  await press(page, "Sign in");
}

/** From the key gate to the chats, for an account without keys. Answers the recovery phrase. */
export async function createKeys(page: Page): Promise<string> {
  await press(page, "Create my recovery phrase");
  await press(page, "Show the recovery phrase");
  const tiles = page.getByLabel(/^Word \d+: /);
  await tiles.first().waitFor();
  const labels = await tiles.evaluateAll((all) => all.map((tile) => tile.getAttribute("aria-label")!));
  const words = labels.map((label) => label.split(": ")[1]);
  await press(page, "I wrote it down");

  const questions = page.getByText(/^Word \d+$/);
  await questions.first().waitFor();
  for (const question of await questions.allTextContents()) {
    const word = words[Number(question.split(" ")[1]) - 1];
    // By its question: the same word can be a wrong answer to another one.
    await page.getByLabel(`${question}: ${word}`, { exact: true }).click();
  }
  await press(page, "Turn on encryption");
  await press(page, "Start chatting");
  return words.join(" ");
}
