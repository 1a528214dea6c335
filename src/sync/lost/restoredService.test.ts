import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { eq, sql } from "drizzle-orm";
import { afterEach, beforeEach, expect, test } from "vitest";
import { listMessages } from "../../db/messageQueries";
import { openDatabase } from "../../db/openDatabase";
import { messages } from "../../db/schema/chats";
import { planExpenses, plans } from "../../db/schema/places";
import { uuidv7 } from "../../model/ids";
import { newPicture } from "../testing/worlds/People";
import type { Phone } from "../testing/worlds/Phone";
import { SeededRandom } from "../testing/worlds/SeededRandom";
import { EVERYTHING } from "../testing/worlds/seen";
import { simulate } from "../testing/worlds/simulated/simulate";
import { World } from "../testing/worlds/World";
import { areScheduledLost } from "./lostScheduled";

let folder: string;
let world: World;
let giveTimeBack: () => void;
let ana: Phone;
let ben: Phone;

/** Everybody has keys and has met, and the service's state is kept. */
beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), "restored-"));
  openDatabase(World.emptyDatabaseIn(folder)).close();
  const chance = new SeededRandom(1);
  const { giveTimeBack: end, ...setting } = simulate(1, chance);
  giveTimeBack = end;
  setting.network.isTroubled = false;
  world = new World(setting, chance, folder, { isSealed: true, hasTablet: false, disappears: false });
  for (const phone of world.phones) world.start(phone);
  [ana, ben] = world.phones as [Phone, Phone];
  await seconds(20);
});

afterEach(async () => {
  await world.end();
  giveTimeBack();
  rmSync(folder, { recursive: true });
});

const seconds = (count: number) => world.setting.clock.advance(count * 1000);

function leave({ app }: Phone) {
  app!.line.isOffline = true;
  app!.line.cut(0);
}

async function comeBack({ app }: Phone) {
  app!.line.isOffline = false;
  await seconds(60);
}

/** To what was kept last. */
async function restore() {
  world.goBack();
  for (const { app } of world.phones) app!.line.cut(0);
  await seconds(60);
}

function write(phone: Phone, text: string): string {
  const [conversationId] = world.chatsOf(phone) as [string];
  return phone.app!.engine.sendMessage({ conversationId, kind: "text", content: { type: "text", text } });
}

function pay({ app, userId }: Phone, planId: string, title: string) {
  const [amountMinor, splitMode] = [1250, "equal" as const];
  const money = { amountMinor, paidBy: userId, splitMode, parts: [{ userId, amountMinor }] };
  const rest = { kind: "expense" as const, category: null, spentOn: "2026-01-01", receiptBlobId: null };
  const id = uuidv7();
  app!.engine.saveExpense({ id, planId, title, ...money, ...rest });
  return id;
}

function newPlan() {
  const [conversationId] = world.chatsOf(ben) as [string];
  const looks = { emoji: null, cover: null, startsOn: null, endsOn: null };
  const plan = { id: uuidv7(), conversationId, title: "Lisbon", currency: "EUR", ...looks };
  ben.app!.engine.savePlan(plan);
  return plan;
}

function shownOn(phone: Phone): string[] {
  const [chat] = world.chatsOf(phone) as [string];
  return listMessages(phone.app!.db, chat, EVERYTHING)
    .filter(({ message }) => message.kind !== "system")
    .map(({ message: { status, undecryptable, content } }) =>
      undecryptable ? "can't be read" : `${content.text ?? content.caption} (${status})`,
    );
}

test("words that a restored service lost open for who was away, also once their writer is gone", async () => {
  world.goBack();
  leave(ben);
  write(ana, "Hello"); // with a new key, which waits for Ben at the service
  await seconds(20);
  await restore();
  leave(ana);
  await comeBack(ben);
  expect(shownOn(ben)).toEqual(["Hello (sent)"]);
});

test.each([
  ["", 0],
  [", also where the phone's clock was put back and the service's time never came", 3 * 60 * 60 * 1000],
])("what was corrected stays so when the service has gone back to before that%s", async (_, wentBackBy) => {
  const id = write(ana, "Meet at 5");
  write(ana, "Bring cake");
  await seconds(20);
  world.goBack();
  ana.app!.engine.editMessage(id, { type: "text", text: "Meet at 6" });
  await seconds(20);
  const editedAt = sql`${messages.editedAt} - ${wentBackBy}`;
  ana.app!.db.update(messages).set({ editedAt }).where(eq(messages.id, id)).run();
  await restore();
  for (const phone of [ana, ben]) {
    expect(shownOn(phone)).toEqual(["Bring cake (sent)", "Meet at 6 (sent)"]);
  }
});

test.each([
  ["", false],
  [", also from who was away while others wrote more than it had lost", true],
])(
  "a restored service gets again what it lost of the key backup%s, and is asked for scheduled texts",
  async (_, isAway) => {
    const entries = () => {
      const all = world.setting.host.store.all<{ id: string }>(
        "select user_id || id as id from backup_entries",
      );
      return all.map(({ id }) => id);
    };
    const id = write(ana, "Keep this");
    await seconds(20);
    world.goBack();
    ana.app!.engine.toggleStar(id);
    write(ana, "Bring cake");
    await seconds(20);
    const before = entries();
    if (isAway) leave(ana);
    await restore();
    for (let count = 0; count < 3; count++) write(ben, "Which one?");
    await comeBack(ana);
    expect(entries()).toEqual(expect.arrayContaining(before));
    expect(areScheduledLost(ana.app!.db)).toBe(true);
  },
);

test.each([
  ["", false],
  [", and in its own currency, also for who comes after others have gone on", true],
])("what was paid counts once after the service has lost it%s", async (_, goesOn) => {
  const plan = newPlan();
  await seconds(20);
  world.goBack();
  pay(ana, plan.id, "Dinner");
  pay(ben, plan.id, "Taxi");
  await seconds(20);
  for (const phone of [ana, ben]) leave(phone);
  await restore();
  const cleo = world.phones[2]!;
  if (goesOn) {
    for (const text of ["What", "has", "happened", "here?"]) write(cleo, text);
    cleo.app!.engine.savePlan({ ...plan, currency: "HUF" }, plan);
    pay(cleo, plan.id, "Bread");
    pay(ana, plan.id, "Wine");
    await seconds(20);
  }
  for (const phone of [ana, ben, cleo]) await comeBack(phone);
  for (const { app } of world.phones) {
    const inPlan = eq(plans.id, planExpenses.planId);
    const paid = app!.db.select().from(planExpenses).innerJoin(plans, inPlan).all();
    const lines = paid.map((one) => `${one.plan_expenses.title} in ${one.plans.currency}`);
    const since = goesOn ? ["Bread in HUF", "Wine in EUR"] : [];
    expect(lines.sort()).toEqual(["Dinner in EUR", "Taxi in EUR", ...since].sort());
  }
});

test("what everybody has paid counts again, though some tell it before others have asked", async () => {
  const old = newPlan();
  await seconds(20);
  world.goBack();
  const plan = newPlan();
  await seconds(5);
  pay(ana, plan.id, "Pizza");
  pay(ben, plan.id, "Pasta");
  pay(ben, old.id, "Tickets");
  await seconds(5);
  pay(ana, old.id, "Taxi");
  await seconds(20);
  // The first phone tells its part again while the others still wait for what the service has.
  for (const delayMs of [0, 5000, 5000]) {
    world.setting.host.controls.rule({ match: "GET /conversations/{id}/plans", delayMs });
  }
  await restore();
  for (const { app } of world.phones) {
    const titles = app!.db.select({ title: planExpenses.title }).from(planExpenses).all();
    expect(titles.map(({ title }) => title).sort()).toEqual(["Pasta", "Pizza", "Taxi", "Tickets"]);
  }
});

test("what was paid stays with who looks at the plan before their connection is back", async () => {
  const plan = newPlan();
  await seconds(20);
  world.goBack();
  pay(ana, plan.id, "Dinner");
  await seconds(20);
  world.goBack();
  for (const { app } of world.phones) app!.line.cut(0);
  await Promise.all([ana.app!.engine.loadPlans(plan.conversationId), seconds(60)]);
  for (const { app } of [ana, ben]) {
    expect(app!.db.select().from(planExpenses).all()).toMatchObject([{ title: "Dinner" }]);
  }
});

test("what was deleted while its writer was away stays so, though the events that tell it are gone", async () => {
  const { id, conversationId } = newPlan();
  await seconds(20);
  const twice = pay(ana, id, "Dinner, twice");
  await seconds(20);
  pay(ben, id, "Taxi");
  await seconds(20);
  leave(ana);
  ben.app!.engine.deleteExpense(twice);
  await seconds(20);
  world.setting.host.controls.resync(conversationId);
  await comeBack(ana);
  for (const { app } of world.phones) {
    expect(app!.db.select().from(planExpenses).all()).toMatchObject([{ title: "Taxi" }]);
  }
});

test.each([
  ["stays deleted where the service still has what was written after it", false],
  ["comes back where the service has lost that, too", true],
])("a plan that is missing %s, though no number or event tells", async (_, isLost) => {
  const cleo = world.phones[2]!;
  world.goBack();
  const plan = newPlan();
  await seconds(20);
  write(ben, "See you there");
  await seconds(20);
  for (const phone of isLost ? [ana, ben] : [ana]) leave(phone);
  if (isLost) await restore();
  else ben.app!.engine.deletePlan(plan.id);
  for (const text of ["What", "has", "happened", "here?"]) write(cleo, text);
  await seconds(20);
  world.setting.host.controls.resync(plan.conversationId);
  for (const phone of [ana, ben]) await comeBack(phone);
  for (const { app } of world.phones) expect(app!.db.select().from(plans).all()).toHaveLength(isLost ? 1 : 0);
});

test("a phone that was off for long takes nothing for lost, nor from others what it hid by a wrong clock", async () => {
  const { host, network } = world.setting;
  const [chat] = world.chatsOf(ana) as [string];
  write(ana, "Old");
  await seconds(20);
  world.ask(`PATCH /conversations/${chat}`, { expireSeconds: 24 * 60 * 60 }, ana.token);
  await seconds(20);
  for (const text of ["One", "Two", "Three"]) write(ana, text);
  await seconds(20);
  leave(ana);
  ana.clockIsAheadBy = 48 * 60 * 60 * 1000;
  await seconds(20);
  expect(shownOn(ana)).toEqual(["Old (sent)"]);

  host.controls.resync(chat);
  host.controls.flags({ pageSize: 2 });
  const pages: string[] = [];
  network.onTraffic = (_, what) => {
    if (/^GET .*messages/.test(what)) pages.push(what);
  };
  await comeBack(ana);
  expect(pages).toHaveLength(1);
  expect(shownOn(ben)).toEqual(["Three", "Two", "One", "Old"].map((text) => `${text} (sent)`));
  expect(areScheduledLost(ana.app!.db)).toBe(false);
});

test("a photo that a restored service lost with its message is uploaded again", async () => {
  world.goBack();
  leave(ben);
  const [conversationId] = world.chatsOf(ana) as [string];
  const { file, attachment } = newPicture(ana, "looks");
  const content = { type: "image", caption: "Cake", attachments: [file] };
  const message = { conversationId, kind: "image" as const, content, attachments: [attachment] };
  ana.app!.engine.sendMessage(message);
  await seconds(20);
  await restore();
  await comeBack(ben);
  for (const phone of [ana, ben]) expect(shownOn(phone)).toEqual(["Cake (sent)"]);
});

test("a link that stands as failed after a restore goes when its writer tries again", async () => {
  world.goBack();
  const [conversationId] = world.chatsOf(ana) as [string];
  world.ask(`PATCH /conversations/${conversationId}`, { expireSeconds: 24 * 60 * 60 }, ana.token);
  await seconds(20);
  const { file: image, attachment } = newPicture(ana, "looks");
  const content = { type: "text", text: "Look", preview: { url: "https://example.org", image } };
  const message = { conversationId, kind: "text" as const, content, attachments: [attachment] };
  const id = ana.app!.engine.sendMessage(message);
  await seconds(20);
  await restore();
  expect(shownOn(ana)).toEqual(["Look (failed)"]);
  ana.app!.engine.retryMessage(id);
  await seconds(20);
  expect(shownOn(ana)).toEqual(["Look (sent)"]);
});
