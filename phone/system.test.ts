import { readFileSync, writeFileSync } from "node:fs";
import { DatabaseSync } from "node:sqlite";
import { expect, test } from "vitest";
import type { Phone } from "./machine/Phone";
import { startWith } from "./testing/startPhones";

const [phones, ana] = await startWith("Ana");
const { phone } = ana;

test("the system's bars are light on the dark welcome page alone", async () => {
  const newcomer = phones.newPerson("Ben");
  await newcomer.see("Sign in");
  await expect.poll(() => newcomer.phone.barStyles).toEqual({ status: "light", navigation: "light" });
  await newcomer.press("Sign in");
  await expect.poll(() => newcomer.phone.barStyles).toEqual({ status: "dark", navigation: "dark" });
});

test("they are dark again in a new window", async () => {
  await expect.poll(() => phone.barStyles.navigation).toBe("dark");
  phone.renewWindow();
  expect(phone.barStyles.navigation).toBe("light");
  await expect.poll(() => phone.barStyles.navigation).toBe("dark");
});

test("a camera that was refused is asked for once more, and from then on left to the settings", async () => {
  await ana.openTab("Settings");
  await ana.press(/^Devices /);
  for (const _ of ["refused once", "refused for good"]) {
    await ana.press("Link a computer");
    await ana.answer("the camera", false);
    await ana.press("Not now");
  }
  await ana.press("Link a computer");
  await ana.press("Open Settings");
  phone.permissions.delete("the camera"); // "Ask every time"
  await ana.press("Link a computer");
  await ana.answer("the camera", true);
  await ana.see("Camera viewfinder");
});

test("a start shows the chats at once, and pages slide in from the right", async () => {
  phone.kill();
  phone.open();
  await ana.press("New chat");
  await ana.see("New group");
  expect(phone.app.screen.slides).toEqual(["chat/new: slide_from_right"]);
});

test("the back button leads nobody past the lock", async () => {
  phone.kill();
  choose(phone, { appLock: true });
  phone.open();
  await ana.answer("the owner", true);
  await ana.press("New chat");
  await ana.see("New group");

  phone.leave();
  phone.open();
  await ana.answer("the owner", false);
  await ana.see("Tolvex is locked");
  phone.pressBack();
  await ana.press("Unlock");
  await ana.answer("the owner", true);
  await ana.seeNoMore("Tolvex is locked");
  await ana.see("New group");
});

test("whoever comes back only to leave at once can unlock the app later", async () => {
  phone.leave();
  phone.open();
  phone.leave();
  await new Promise((done) => setTimeout(done, 200));
  phone.open();
  await ana.press("Unlock");
  await ana.answer("the owner", true);
  await ana.seeNoMore("Tolvex is locked");
});

test("the system starts the app without a screen, and its owner opens it later", async () => {
  phone.kill();
  choose(phone, { appLock: false });
  phone.wake();
  await new Promise((done) => setTimeout(done, 200));
  expect(phone.app.screen.all()).toHaveLength(0);
  phone.open();
  await ana.see("New chat");
});

test("a database that lost its last fifth gives way to a new one", async () => {
  phone.leave();
  phone.kill();
  const file = databaseOf(phone);
  const bytes = readFileSync(file);
  writeFileSync(file, bytes.fill("x", Math.floor(bytes.length * 0.8)));
  phone.open();
  await ana.press("Reset local data");
  await ana.press("Reset");
  await ana.answer("phone calls", false);
  await ana.see("New chat");
});

/** As the settings do it, without the way there. */
function choose(phone: Phone, prefs: object) {
  const database = new DatabaseSync(databaseOf(phone));
  database
    .prepare("insert or replace into kv (key, value) values ('prefs', ?)")
    .run(JSON.stringify({ callsAsked: true, ...prefs }));
  database.close();
}

function databaseOf({ folder }: Phone) {
  return `${folder}/files/SQLite/brevanost.db`;
}

test("a photo goes from the phone to the service", async () => {
  await ana.openTab("Settings");
  await ana.press("Change photo");
  await ana.answer("a photo", "docs/conversation.jpg");
  await ana.see("Photo updated");
});
