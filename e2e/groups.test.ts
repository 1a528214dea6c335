/*
 * Lets three people, each on a page of their own, make, join, change and leave groups, and checks
 * what the others then see. The first test follows one group from its making until its owner
 * leaves, the second holds back answers of the service to see whether late ones move the reader,
 * and the third deals with a group inside a community. Where the screens aren't the point, `askAs`
 * signs this process in to the service and `api` is called directly. The tests share the people,
 * and with them the chats they already have.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { logIn } from "../service/testing/people";
import { setApiToken } from "../src/foundation/api";
import { api } from "../src/foundation/endpoints";
import { isoDay } from "../src/foundation/rules/days";
import { setApiUrl } from "../src/foundation/serverAddress";
import { hold } from "./testing/hold";
import { confirm, press, row, say, startChat, startGroup } from "./testing/pages";
import { startApp } from "./testing/startApp";

let app: Awaited<ReturnType<typeof startApp>>;
let ana: Page;
let ben: Page;
let cleo: Page;

beforeAll(async () => {
  app = await startApp();
  ana = await app.newcomer("Ana");
  ben = await app.newcomer("Ben");
  cleo = await app.newcomer("Cleo");
});
afterAll(() => app.close());

test("a group's details offer everybody what they may do, until its owner leaves", async () => {
  await startGroup(ana, "Hike", "Ben");
  await press(ana, "Hike, details");
  await row(ben, "Hike").click();
  await press(ben, "Hike, details");
  // Who makes a link second must not end the first one.
  await press(ben, "Invite via link or QR code");
  // Ben's sheet has to be open before Ana makes her link, so that it still offers to create one
  // when there already is one.
  await ben.getByRole("button", { name: "Create link" }).waitFor();
  const invitation = await inviteByLink(ana);
  await press(ben, "Create link");
  await ben.getByLabel("QR code of the group link").waitFor();
  await ben.keyboard.press("Escape");
  // Cleo comes in by Ana's link after Ben has pressed Create link, which shows that the first link
  // still works.
  await cleo.goto(app.addressOf("cleo") + invitation);
  await press(cleo, "Join group");
  await press(cleo, "Hike, details");
  await offers(cleo, ["edit", "add", "leave"]);
  await press(ana, "Invite via link or QR code");
  await press(ana, "Reset link");
  await confirm(ana, "Reset link");
  // Resetting, unlike creating, has to replace the link, so the old one disappears from the sheet.
  await ana.getByText(invitation).waitFor({ state: "detached" });
  await ana.keyboard.press("Escape");

  await choose(ana, "Cleo", "Make admin");
  // Cleo's page has stayed open on the details, so the new right has to arrive there without a
  // reload.
  await offers(cleo, ["edit", "add", "decide", "leave"]);
  await press(cleo, "Who can edit the group info: Everyone");
  await press(cleo, "Only admins");
  // Ben is no admin and so loses "edit", but he may still add members.
  await offers(ben, ["add", "leave"]);

  await cleo.getByLabel("Group name").fill("Sunday hike");
  await press(cleo, "Save");
  await ana.getByRole("heading", { name: "Sunday hike" }).waitFor();
  await cleo.goBack();
  await press(cleo, "Sunday hike, details");

  // The button of a member is named with their role, so the label is now longer than when Cleo was
  // chosen before.
  await choose(ana, "Cleo, admin", "Remove admin");
  await offers(cleo, ["add", "leave"]);
  await choose(ana, "Ben", "Remove from group");
  await press(ana, "Remove");
  // Somebody who was removed is offered nothing, not even to leave.
  await offers(ben, []);

  await press(ana, "Leave group");
  await ana.getByText("Cleo becomes its owner").waitFor();
  await press(ana, "Leave");
  await row(ana, "Sunday hike").waitFor({ state: "detached" });
  await offers(cleo, ["edit", "add", "decide", "leave"]);
});

// Each row has a name, the request to hold back and the steps that cause it. The steps are
// functions, because the pages don't exist yet when this table is read.
test.each<[string, string, () => Promise<void>]>([
  ["a new chat", "conversations/direct", () => startChat(ana, "Cleo")],
  ["a new group", "conversations", () => startGroup(ana, "Book club", "Cleo")],
  [
    "a joined group",
    "group-invites/*/join",
    async () => {
      await cleo.goto(`${app.addressOf("cleo")}/chats`);
      await startGroup(cleo, "Choir", "Ben");
      await press(cleo, "Choir, details");
      await ana.goto(app.addressOf("ana") + (await inviteByLink(cleo)));
      await press(ana, "Join group");
    },
  ],
  [
    "a birthday wish",
    "conversations/direct",
    async () => {
      await celebrate("cleo");
      await press(ana, "Say happy birthday");
    },
  ],
  [
    "a deleted chat",
    "conversations/*/clear",
    async () => {
      await startChat(ana, "Cleo");
      await press(ana, "Cleo, details");
      await press(ana, "Delete chat");
      await confirm(ana, "Delete chat");
    },
  ],
  [
    "a left group",
    "conversations/*/leave",
    async () => {
      await startGroup(ana, "Theatre", "Cleo");
      await press(ana, "Theatre, details");
      await press(ana, "Leave group");
      await press(ana, "Leave");
    },
  ],
])("%s that comes late leads nobody out of the chat they write in", async (_what, request, ask) => {
  // Wide enough for the list to stand beside the open chat, so that another row can be clicked
  // while an answer is still out.
  await ana.setViewportSize({ width: 1280, height: 800 });
  if ((await row(ana, "Ben").count()) === 0) {
    await startChat(ana, "Ben");
    await say(ana, "Hi");
  }
  // Held before the steps begin, so that the request can't slip through. The test moves on only
  // once it has been asked.
  const answer = await hold(ana, request);
  await ask();
  await answer.isAsked;
  await row(ana, "Ben").first().click();
  const field = ana.getByLabel("Message", { exact: true });
  await field.fill("Tell nobody");
  // Waits for the address to end in the 36 characters of the chat's id, so that the one remembered
  // is final.
  await ana.waitForURL(/\/chat\/[\da-f-]{36}$/);
  const address = ana.url();

  await answer.release();
  // Gives a late answer time to lead the page away, since a check made at once would pass too
  // early.
  await ana.waitForTimeout(500);
  expect(ana.url()).toBe(address);
  // Typed without touching the field again, so the text is complete only if the focus stayed there
  // too.
  await ana.keyboard.type(" about Cleo's surprise party");
  expect(await field.inputValue()).toBe("Tell nobody about Cleo's surprise party");
});

test("whom an admin removed can't come back from the community, which the group's owner ends", async () => {
  const [anaId, benId, cleoId] = await Promise.all(["ana", "ben", "cleo"].map(askAs));
  // The three sign-ins above ran at the same time and share one token, so whichever ended last has
  // set it. Signing in again makes sure that Ana makes the community.
  await askAs("ana");
  const town = await api.conversations.createGroup({
    name: "Town",
    memberIds: [benId, cleoId],
    variant: "community",
  });
  await api.conversations.setRole(town.id, benId, "admin");
  await askAs("ben");
  // Made as Ben, with Ana but without Cleo, who can therefore get in only by way of the community.
  const family = await api.conversations.createGroup({ name: "Family", memberIds: [anaId] });
  await api.conversations.setInCommunity(town.id, family.id, true);

  await ben.goto(`${app.addressOf("ben")}/chat/${family.id}/info`);
  await cleo.goto(`${app.addressOf("cleo")}/community/${town.id}`);
  await press(cleo, "Family");
  await cleo.getByLabel("Message", { exact: true }).waitFor();
  await choose(ben, "Cleo", "Remove from group");
  await press(ben, "Remove");
  await cleo.goto(`${app.addressOf("cleo")}/community/${town.id}`);
  await press(cleo, "Family");
  await cleo.getByText("Could not join").waitFor();
  await press(cleo, "OK");

  // Still asked as Ben, who leaves the community. He owns the group, so he has to be able to take
  // it out even so.
  await api.conversations.leave(town.id);
  await ben.getByRole("button", { name: /^Part of Town/ }).click();
  await press(ben, "Take out");
  await ben.getByText("Part of Town").waitFor({ state: "detached" });
  await cleo.reload();
  await cleo.getByText("No groups yet.").waitFor();
});

/** The path that the group's link leads to. Starts on the group's details. */
async function inviteByLink(page: Page) {
  await press(page, "Invite via link or QR code");
  await press(page, "Create link");
  const link = await page.getByText(/\/group#/).textContent();
  await page.keyboard.press("Escape");
  // Keeps only what follows the # and leaves out the host, since each person opens the app at an
  // address of their own. A link ending in /group#abc becomes /group#abc.
  return `/group${new URL(link!).hash}`;
}

/** What somebody's details page of a group lets them do. */
async function offers(page: Page, wanted: string[]) {
  // The answer follows the order of these keys, so `wanted` has to be given in the same order.
  const buttons = {
    edit: "Change group photo",
    add: "Add member",
    decide: /^Who can send messages/,
    leave: "Leave group",
  };
  const offered = async () => {
    const counts = Object.values(buttons).map((name) => page.getByRole("button", { name }).count());
    const areThere = await Promise.all(counts);
    return Object.keys(buttons).filter((_what, index) => areThere[index] > 0);
  };
  // Changes made by others reach the page with a delay, so the buttons are counted until they
  // match.
  await expect.poll(offered).toEqual(wanted);
}

async function choose(page: Page, member: string, action: string) {
  await press(page, member);
  await press(page, action);
}

/** Asks the service as this person from here on. Answers their id. */
async function askAs(username: string): Promise<string> {
  await setApiUrl(app.url);
  const { token, user } = await logIn(username);
  // The token belongs to this process and not to the browser pages, which stay signed in as they
  // were. It holds for all calls of `api` until the next `askAs`.
  setApiToken(token);
  return user.id;
}

/** Makes today their birthday. */
async function celebrate(username: string) {
  await askAs(username);
  // Cuts off the year and its hyphen, the first five characters, and leaves month and day.
  await api.me.update({ birthday: isoDay().slice(5) });
}
