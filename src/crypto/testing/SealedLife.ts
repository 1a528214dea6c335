/*
 * Plays through the life of two sealed chats under a seeded simulation, and checks which phone can
 * read which text. The constructor builds the world and creates both chats; live() then takes the
 * phones through leaving, rejoining and restoring from the phrase. Each chat's map of sent texts
 * is what the checks compare against, while key shares seen in the traffic are collected on the
 * side. deliverChanged() needs those maps and shares, so it has a use only after live(). end()
 * comes last, as everything else runs on the simulated clock.
 */
import { eq } from "drizzle-orm";
import { expect } from "vitest";
import { listMessages } from "../../db/messageQueries";
import { activeMemberIds } from "../../db/peopleQueries";
import { senderKeys } from "../../db/schema/encryption";
import { uuidv7 } from "../../model/ids";
import type { KeyBackupPage, PendingShare } from "../../model/keys";
import type { ConversationView } from "../../model/views";
import type { Log } from "../../sync/dependencies";
import { outcomeOf } from "../../sync/testing/worlds/ending";
import type { Phone } from "../../sync/testing/worlds/Phone";
import { SeededRandom } from "../../sync/testing/worlds/SeededRandom";
import { simulate } from "../../sync/testing/worlds/simulated/simulate";
import { World } from "../../sync/testing/worlds/World";
import { fromB64, signingPublicKey, toB64, utf8 } from "../primitives";
import { entropyFromPhrase, openBackup, phraseFromEntropy, recoveryKeyFrom, sealBackup } from "../recovery";
import type { Envelope } from "../senderKeys";
import { until } from "./until";

const BAD_DAYS = {
  "socket drops": 3,
  "answers come late": 2,
  "answer gets lost": 2,
  "service refuses for a while": 1,
  "phone is offline": 1,
};
export const FILE_TEXT = "What the file says is for our eyes only too";

/** A chat with all that was ever said in it, by message. */
interface Chat {
  id: string;
  /**
   * From message id to text, filled when a phone sends and not when the message arrives. The file
   * from sendFile is not in here.
   */
  said: Map<string, string>;
}

/**
 * What Ana, her tablet and Ben go through with their keys. Meanwhile connections drop, and answers come late or never,
 * as the seed has it.
 */
export class SealedLife {
  readonly world: World;
  readonly phrase: string;
  readonly family: Chat;
  readonly work: Chat;
  /** All that ever went to a phone. */
  private readonly shares: PendingShare[] = [];
  /**
   * The same generator goes to simulate and to the World, so one draw more or less here shifts all
   * later ones for the same seed.
   */
  private readonly chance: SeededRandom;
  private readonly giveTimeBack: () => void;

  constructor(seed: number, folder: string, log?: Log) {
    this.chance = new SeededRandom(seed);
    const { giveTimeBack, ...setting } = simulate(seed, this.chance);
    this.giveTimeBack = giveTimeBack;
    this.world = new World({ ...setting, log }, this.chance, folder, { isSealed: true, hasTablet: true });
    // The closing quote in the prefix matters: a frame of type "keys" matches, one of type
    // "keys.requested" doesn't. Slicing off three characters removes the arrow and the space,
    // which leaves plain JSON.
    setting.network.onTraffic = (_, what) => {
      const frame = what.startsWith('<- {"type":"keys"') ? JSON.parse(what.slice(3)) : null;
      this.shares.push(...(frame?.shares ?? []));
    };
    const [ana, ben] = this.world.phones;
    this.phrase = phraseFromEntropy(ana.session!.entropy);
    [this.family, this.work] = ["Family", "Work"].map((name) => {
      const chat = { name, memberIds: [ben.userId] };
      const { id } = this.world.ask<ConversationView>("POST /conversations", chat, ana.token);
      return { id, said: new Map() };
    });
  }

  async live() {
    const { family, work, world } = this;
    const chats = [family, work];
    const [ana, ben, tablet] = world.phones;
    // restore() later fetches this item, so without it the phrase would have nothing to open.
    this.backUpIdentity(ana);
    for (const phone of world.phones) world.start(phone);
    await until(world, () => world.phones.every(({ app }) => app?.engine.state === "synced"));
    await this.say(ana, ben, tablet);
    this.sendFile(ana);
    for (const chat of chats) await this.expectReaders(chat, ana, ben, tablet);

    // Who left reads nothing new, not even what a hostile service would hand over.
    const early = new Map(work.said);
    // Goes straight to the service, so the phones learn of it only later. A phone that still
    // counts Ben as a member might write with a key that he holds, hence the wait before anybody
    // speaks again.
    for (const { id } of chats) {
      world.ask(`DELETE /conversations/${id}/members/${ben.userId}`, undefined, ana.token);
    }
    const knowsOfBen = (phone: Phone) => chats.some((chat) => this.hasMember(phone, chat, ben));
    await until(world, () => !knowsOfBen(ana) && !knowsOfBen(tablet));
    await this.say(ana, tablet);
    for (const chat of chats) await this.expectReaders(chat, ana, tablet);
    await this.expectReading(ben, work, [...early.values()]);
    // What Ana and her tablet wrote in Work while Ben was away: two messages, of five by then.
    const missed = [...work.said.keys()].filter((id) => !early.has(id));
    expect(missed.filter((id) => this.canOpen(ben, work, id))).toEqual([]);

    // Who joins reads from then on, and what was before only where it is shared.
    const newcomer = { userIds: [ben.userId] };
    world.ask(`POST /conversations/${family.id}/members`, { ...newcomer, shareHistory: true }, ana.token);
    world.ask(`POST /conversations/${work.id}/members`, newcomer, ana.token);
    await until(world, () => chats.every((chat) => this.hasMember(ana, chat, ben)));
    await this.say(ana, ben, tablet);
    await this.expectReaders(family, ana, ben, tablet);
    await this.expectReaders(work, ana, tablet);
    // After this round Work holds eight texts. Ben reads six, the three from before he left and
    // the three since he came back, as he rejoined Work without shared history.
    const meant = [...work.said].filter(([id]) => !missed.includes(id));
    await this.expectReading(
      ben,
      work,
      meant.map(([, text]) => text),
    );
    expect(missed.filter((id) => this.canOpen(ben, work, id))).toEqual([]);

    // A new device reads the past with the phrase alone, and a phone that was off gets the keys that it missed.
    await until(world, () => this.isBackedUp(ana));
    for (const phone of [tablet, ben]) this.switchOff(phone);
    world.ask(`DELETE /me/devices/${tablet.deviceId}`, undefined, ana.token);
    const restored = await this.restore("ana's new tablet");
    await this.say(ana, restored);
    world.start(ben);
    await this.expectReaders(family, ana, restored, ben);
    await this.expectReaders(work, ana, restored);
  }

  async end() {
    await this.world.end();
    this.giveTimeBack();
  }

  /** Whatever was changed on its way is refused; each phone notes why. */
  async deliverChanged() {
    for (const { app } of this.world.phones) {
      // The old tablet stays in the list after live() switched it off, without an app.
      if (!app) continue;
      // Family is the chat that every running phone can read in full after live(), so a refusal
      // here comes from the change and not from a missing key.
      for (const id of this.family.said.keys()) {
        expect(this.canOpen({ app }, this.family, id, changed)).toBe(false);
      }
      // Made anew from the recorded shares for each phone, because changing a text twice can give
      // back the original: "Ax" becomes "Bx", then "Ax" again.
      const shares = this.shares.map((share) => ({ ...share, c: changed(share.c) }));
      await outcomeOf(app.core.receiveShares(shares), this.world.setting.clock);
    }
  }

  /** Each of them in both chats. */
  private async say(...phones: Phone[]) {
    for (const phone of phones) {
      for (const { id: conversationId, said } of [this.family, this.work]) {
        // Counts over both chats, so no two texts are alike: the first phone writes number 1 in
        // Family and number 2 in Work, the next one 3 and 4.
        const text = `For our eyes only, number ${this.family.said.size + this.work.said.size + 1}`;
        const message = { conversationId, kind: "text" as const, content: { type: "text", text } };
        said.set(phone.app!.engine.sendMessage(message), text);
        this.world.fate.strike(BAD_DAYS);
        await this.world.setting.clock.advance(this.chance.between(0, 5000));
      }
    }
  }

  private sendFile({ app, files }: Phone) {
    // The same id names the local file, the blob in the content and the upload, which is how the
    // three are matched.
    const placeholderId = uuidv7();
    const upload = { uri: `outbox/${placeholderId}`, mime: "text/plain", purpose: "attachment" as const };
    files.set(upload.uri, utf8(FILE_TEXT));
    const attachment = { blobId: placeholderId, mime: upload.mime, size: 0, localUri: upload.uri };
    app!.engine.sendMessage({
      ...{ conversationId: this.family.id, kind: "file" },
      content: { type: "file", attachments: [attachment] },
      attachments: [{ placeholderId, upload }],
    });
  }

  private async expectReaders(chat: Chat, ...phones: Phone[]) {
    for (const phone of phones) await this.expectReading(phone, chat, [...chat.said.values()]);
  }

  private async expectReading(phone: Phone, chat: Chat, texts: string[]) {
    // Texts may come before their keys, and those that can't be opened yet don't count, so this
    // waits for both. The comparison ignores order; sorting changes the array passed in, so
    // callers hand over a fresh one.
    await until(this.world, () => this.reads(phone, chat).length === texts.length);
    expect(this.reads(phone, chat).sort(), phone.name).toEqual(texts.sort());
  }

  /** What a phone shows once everything was paged in. */
  private reads({ app }: Phone, chat: Chat): string[] {
    return listMessages(app!.db, chat.id, { limit: 1000 })
      .filter(({ message }) => message.kind === "text" && !message.undecryptable)
      .map(({ message }) => String(message.content.text));
  }

  private hasMember({ app }: Phone, chat: Chat, { userId }: Phone): boolean {
    return activeMemberIds(app!.db, chat.id).includes(userId);
  }

  /** With what the service has of the message. */
  private canOpen(
    { app }: Pick<Phone, "app">,
    { id: conversationId }: Chat,
    id: string,
    change = (ciphertext: string) => ciphertext,
  ): boolean {
    type Row = { senderId: string; kind: string; content: string };
    // Read from the service's own store, which tests whether the phone holds the key and not
    // whether the message was delivered to it. The message must have reached the service already.
    const row = this.world.setting.host.store.first<Row>(
      `select sender_id as "senderId", kind, content from messages where id = ?`,
      id,
    )!;
    const envelope: Envelope = JSON.parse(row.content);
    const content = { ...envelope, c: change(envelope.c) };
    return !app!.core.openContent(app!.db, { ...row, id, conversationId, content }).undecryptable;
  }

  private isBackedUp({ app }: Phone): boolean {
    // Also true when the phone has no sender keys at all.
    return app!.db.select().from(senderKeys).where(eq(senderKeys.backedUp, false)).all().length === 0;
  }

  private switchOff(phone: Phone) {
    phone.app!.end();
    phone.app = null;
  }

  /** As the app does when somebody sets up encryption. */
  private backUpIdentity({ session, token }: Phone) {
    const { userId, identity, recoveryKey } = session!;
    // restore() has to open this with the same label and user id.
    const item = sealBackup(recoveryKey, "identity", userId, { s: toB64(identity.secretKey) });
    this.world.ask("PUT /keys/backup", { identity: item }, token);
  }

  /** As the app does when somebody enters the phrase. */
  private async restore(name: string): Promise<Phone> {
    const { world, phrase } = this;
    const signIn = world.logIn("ana");
    const { identity } = world.ask<KeyBackupPage>("GET /keys/backup", undefined, signIn.token);
    const record = openBackup(recoveryKeyFrom(phrase), "identity", signIn.user.id, identity!) as {
      s: string;
    };
    const secretKey = fromB64(record.s);
    // The backup holds the secret key alone; the public one is derived from it.
    const keys = { identity: { secretKey, publicKey: signingPublicKey(secretKey) } };
    const phone = world.newPhone(name, signIn, { ...keys, entropy: entropyFromPhrase(phrase) });
    world.phones.push(phone);
    world.start(phone);
    const { core, db } = phone.app!;
    // Bad connections can make a try fail. That counts as null and the loop below tries again,
    // without a limit.
    const restoring = () => core.restoreFromBackup(db, phone.session!).catch(() => null);
    while ((await outcomeOf(restoring(), world.setting.clock)) === null);
    return phone;
  }
}

/** One character is another. */
function changed(text: string): string {
  // The length stays the same, except that an empty text becomes "A". "Qx" becomes "Ax", and a
  // text that starts with "A" gets a "B", so the result always differs.
  return (text.startsWith("A") ? "B" : "A") + text.slice(1);
}
