/*
 * Sends Ben messages whose members have the wrong types and walks him through the chat and the
 * pages that draw on it. strangeMessages builds one batch from the message schema. It reaches him
 * either sealed, with contents swapped inside Ana's app, or in the clear through dora's API
 * client. Both runs use the same service and the same page of Ben's, so the second meets what the
 * first left behind. Errors gather in one shared list, which see checks after every text it waits
 * for.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { joinAs } from "../service/testing/people";
import { setApiUrl } from "../src/foundation/serverAddress";
import { MessageContent, type OpaqueContent } from "../src/model/content";
import type { MessageKind } from "../src/model/enumerations";
import { uuidv7 } from "../src/model/ids";
import { press, row, say, startChat } from "./testing/pages";
import { startApp } from "./testing/startApp";

// Whoever seals a message chooses every member of it, and may choose anything.

let app: Awaited<ReturnType<typeof startApp>>;
let ana: Page;
let ben: Page;
/**
 * Not emptied between steps or runs: one uncaught error makes every later see fail.
 */
const faults: string[] = [];

beforeAll(async () => {
  app = await startApp();
  ana = await app.newcomer("Ana");
  ben = await app.newcomer("Ben");
  ben.on("pageerror", (error) => faults.push(error.message));
});
afterAll(() => app.close());

test.each([
  ["sealed", "Ana", sendSealed],
  ["clear", "dora", sendClear],
])("no page falls over a %s message whose members have wrong types", async (_how, sender, send) => {
  await send();
  const address = app.addressOf("ben");
  await ben.goto(`${address}/chats`);
  await row(ben, sender).first().click();
  await ben.getByLabel("Message", { exact: true }).waitFor();
  await scrollTo("Unread messages", -500);
  await see(LINK);
  // Kept before leaving the chat, because the map, wrapped, media and info addresses are built on
  // it.
  const chat = new URL(ben.url()).pathname;

  const choose = async (action: string) => {
    await ben.getByLabel(`Message options: ${LINK}`, { exact: true }).first().click();
    await press(ben, action);
  };
  await choose("Star");
  await choose("Forward");
  await ben.getByRole("dialog").getByRole("button", { name: /^Ana/ }).click();
  await see("Forwarded");
  await scrollTo("The last one", 500);

  const pages = {
    "/chats": sender,
    "/starred": LINK,
    "/search": "Search messages",
    [`${chat}/map`]: "Show everyone",
    [`${chat}/wrapped`]: /Wrapped/,
    [`${chat}/media`]: "Links",
    [`${chat}/info`]: "Export chat",
  };
  for (const [path, text] of Object.entries(pages)) {
    await ben.goto(address + path);
    await see(text);
    // Finds come up only for a typed word, and "odd" is part of LINK.
    if (path === "/search") {
      await ben.getByLabel("Search messages").fill("odd");
      await see(/example\.com/);
    }
    if (path.endsWith("/media")) {
      for (const tab of [/^Files/, /^Links/]) await ben.getByRole("tab", { name: tab }).click();
      await see("example.com/odd");
    }
  }
  await ben.getByRole("button", { name: /^Export chat/ }).click();
  // Listens before the press, or a quick download could start unnoticed. It is awaited only
  // afterwards.
  const file = ben.waitForEvent("download");
  await press(ben, "Include media");
  await file;
  await see("Export chat");
});

const LINK = "https://example.com/odd";

/** Of each kind one whose members are all something else, and one whose lists and records are right but for what they hold. */
function strangeMessages(): { kind: MessageKind; content: OpaqueContent }[] {
  const file = { blobId: uuidv7(), mime: "image/png", size: "x", width: "wide", height: -1, name: 7 };
  const inside = {
    ...{ text: LINK, caption: LINK, attachments: [null, file], mentions: [null, { userId: 1, name: {} }] },
    preview: { url: LINK, title: {}, description: [{}], siteName: 7, image: file },
    ...{ options: [null, { id: {}, text: {} }], waveform: ["x", {}], at: "9999-99-99", closesAt: "x" },
  };
  const strange = MessageContent.options.flatMap(({ shape }) => {
    const kind = shape.type.value;
    if (kind === "call") return []; // nobody can send one
    const members = Object.keys(shape).map((name) => [name, { odd: [name] }]);
    // The type comes last to replace its own odd value, so the message still names its kind.
    const wrong = { ...Object.fromEntries(members), type: kind };
    const known = Object.entries(inside).filter(([name]) => name in shape);
    // Two messages per kind. With a text member, the first holds { odd: ["text"] } there and the
    // second holds LINK. Members that inside does not list stay odd in both.
    return [wrong, { ...wrong, ...Object.fromEntries(known) }].map((content) => ({ kind, content }));
  });
  return [...strange, { kind: "text", content: { type: "text", text: "The last one" } }];
}

/** Ana's app seals other contents than the words that she writes. */
async function sendSealed() {
  await startChat(ana, "Ben");
  const messages = strangeMessages();
  await ana.evaluate((strange) => {
    const write = JSON.stringify as (...how: unknown[]) => string;
    JSON.stringify = (value: { kind?: string; content?: { text?: string } } | null, ...how: unknown[]) => {
      // Only an object with a kind and a text such as "strange 3" is swapped, for entry 3; all
      // else is written as it was. "strange 0" works too, since "0" is a non-empty string and
      // counts as true.
      const [, number] = /^strange (\d+)$/.exec((value?.kind && value.content?.text) || "") ?? [];
      return write(number ? { ...value, ...strange[Number(number)] } : value, ...how);
    };
  }, messages);
  for (const number of messages.keys()) await say(ana, `strange ${number}`);
}

async function sendClear() {
  await setApiUrl(app.url);
  const dora = await joinAs(app.service, "dora");
  const { id: benId } = app.service.store.first<{ id: string }>(
    "select id from users where username = 'ben'",
  )!;
  const chat = await dora.api.conversations.createDirect(benId);
  for (const message of strangeMessages()) {
    const sending = { id: uuidv7(), conversationId: chat.id, clientTs: new Date().toISOString() };
    dora.request({ type: "message.send", ...sending, ...message });
  }
}

async function scrollTo(text: string, step: number) {
  await ben.mouse.move(200, 400); // a press may have left it where nothing scrolls
  // Has no limit of its own: if the text never shows, only the test's timeout ends this.
  while (!(await shown(text).isVisible())) {
    await ben.mouse.wheel(0, step);
    await ben.waitForTimeout(100);
  }
}

function shown(text: string | RegExp) {
  return ben.getByText(text).or(ben.getByLabel(text)).filter({ visible: true }).first();
}

async function see(text: string | RegExp) {
  await shown(text).waitFor();
  // Gives errors that follow the drawing time to arrive. The page's own error text is looked for
  // as well, since an error caught there raises no pageerror.
  await ben.waitForTimeout(300);
  expect(faults).toEqual([]);
  expect(await ben.getByText("Something went wrong").count()).toBe(0);
}
