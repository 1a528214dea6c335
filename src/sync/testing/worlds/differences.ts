import { hasNewerReaders } from "../../../crypto/keyRights";
import { getMessage, listMessages } from "../../../db/messageQueries";
import { writtenAt } from "../../outgoing/outboxChecks";
import type { Deed, People } from "./People";
import type { Phone } from "./Phone";
import {
  chatSeenOn,
  chatToldTo,
  DELETED,
  EVERYTHING,
  type Seen,
  seenOn,
  storedThere,
  toldTo,
  wasSealedWithout,
} from "./seen";
import type { World } from "./World";

type Truth = ReturnType<typeof storedThere>;

/** What phones show otherwise than the service has it, and what people did that came to nothing. */
export function differences(world: World): string[] {
  const { phones, people, restores, setting } = world;
  setting.host.controls.flags({ pageSize: 200 });
  const forgotten = new Set(world.forgotten);
  const truth = storedThere(world);
  // Then a phone may never hear that its edit was followed by one from the person's other phone.
  const hasDropped = "service drops old events" in world.tally.counts;
  // Who came back may not open those that were made meanwhile.
  const lacksReactions = world.isSealed && "bring back" in world.tally.counts;
  const found: string[] = [];
  for (const phone of phones) {
    for (const chat of world.chatsOf(phone)) {
      const [here, there] = [chatSeenOn(world, phone, chat), chatToldTo(world, phone, chat)];
      if (JSON.stringify(here) !== JSON.stringify(there)) {
        found.push(
          `${phone.name} has the chat as ${JSON.stringify(here)}\n  in place of ${JSON.stringify(there)}`,
        );
      }
      const hasOtherPhone = phones.some((other) => other !== phone && other.userId === phone.userId);
      const shown = seenOn(phone, chat);
      // A message can't be sent any more when the service forgot a file that was already there. Its phone keeps those
      // that it has sealed.
      const isLost = (file: string) => !world.isSealed && forgotten.has(file);
      for (const { id, files } of shown) if (files.some(isLost)) forgotten.add(id);
      // What was cleared stays so here, and what was shared with a newcomer too, when the service forgets it.
      const wasCleared = (id: string) => people.cleared.has(`${phone.userId} ${id}`);
      const isCleared = ({ id }: Seen) =>
        restores > 0 && (getMessage(phone.app!.db, id)?.hiddenLocally ?? wasCleared(id));
      const told = toldTo(world, phone, chat).filter((message) => !isCleared(message));
      const mayBeLost = (id: string) =>
        forgotten.has(id) ||
        people.refused.has(id) ||
        (restores > 0 && truth.has(id)) ||
        (!there.isIn && truth.get(id)?.text === DELETED);
      // Who left doesn't hear what is taken away later.
      const mayDiffer = ({ id, text, reactions }: Seen, own: Seen) =>
        forgotten.has(`change of ${id} on ${phone.name}`) ||
        (own.text === DELETED && forgotten.has(`deletion of ${id}`)) ||
        wasSealedWithout(world, phone.userId, chat, id) ||
        (lacksReactions && text === own.text && own.reactions.every((one) => reactions.includes(one))) ||
        (!there.isIn && (text === DELETED || text === own.text || people.deletions.has(id))) ||
        (hasDropped && people.texts.get(id)?.phone === null) ||
        // No service would refuse a reaction that the person's other phone has set already, nor take one anew that
        // the other phone has removed since its answer got lost. The event that told so may be dropped.
        (hasOtherPhone && (hasDropped || people.refused.has(id)) && text === own.text);
      found.push(...compare(shown, told, mayBeLost, mayDiffer).map((what) => `${phone.name} ${what}`));
      found.push(
        ...shownAsSent(phone, chat)
          .filter((id) => !truth.has(id) && !forgotten.has(`change of ${id} on ${phone.name}`))
          .map((id) => `${phone.name} shows ${id} as sent`),
      );
    }
  }
  // Corrections and deletions that the service forgot go again from the phone that made them. In a chat that somebody
  // left and is in again, that could show them old words.
  const hasReturned = "leave chat" in world.tally.counts;
  const goesAgain = (id: string, { phone }: Deed) => {
    if (hasReturned || phone === null || forgotten.has(`change of ${id} on ${phone.name}`)) return false;
    // The phone is not shown any more that it is there again.
    if (people.cleared.get(`${phone.userId} ${id}`) === restores) return false;
    const { db } = phone.app!;
    const message = getMessage(db, id);
    if (!message || (message.hiddenLocally && !message.deletedAt)) return false; // it only disappeared
    // Where the phone's clock was ahead as it met the others, they seem to have come later.
    return !hasNewerReaders(db, message.conversationId, phone.userId, writtenAt(message));
  };
  found.push(...lostDeeds(people, truth, forgotten, restores, goesAgain));
  // What was lost and sent again comes after what was written meanwhile.
  return restores > 0 ? found : [...found, ...turnedRound(people, truth)];
}

/** By the people on whose phone they stand. */
function shownAsSent({ app, userId }: Phone, chat: string): string[] {
  return listMessages(app!.db, chat, EVERYTHING)
    .filter(({ message }) => message.kind !== "system" && message.senderId === userId)
    .filter(({ message }) => message.status === "sent" && message.deletedAt === null)
    .map(({ message }) => message.id);
}

/** Only a phone that had them may show messages that the service forgot. */
function compare(
  shown: Seen[],
  told: Seen[],
  mayBeLost: (id: string) => boolean,
  mayDiffer: (message: Seen, own: Seen) => boolean,
): string[] {
  const known = new Set(told.map(({ id }) => id));
  const found = shown
    .filter(({ id, text }) => !known.has(id) && !mayBeLost(id) && text !== DELETED)
    .map((message) => `shows what never reached the service: ${JSON.stringify(message)}`);

  const here = shown.filter(({ id }) => known.has(id));
  const there = told.map((message) => {
    const own = here.find(({ id }) => id === message.id);
    return own && mayDiffer(message, own) ? own : message;
  });
  for (let place = 0; place < Math.max(here.length, there.length); place++) {
    const [own, right] = [here, there].map((list) => JSON.stringify(list[place]));
    if (own !== right) return [...found, `shows ${own}\n  in place of ${right}`];
  }
  return found;
}

/** What was done last and is not to be seen. When the service went back since, some of it may be lost. */
function lostDeeds(
  people: People,
  truth: Truth,
  forgotten: Set<string>,
  restores: number,
  goesAgain: (id: string, deed: Deed) => boolean,
): string[] {
  const found: string[] = [];
  const check = (deeds: Map<string, Deed>, resultOf: (id: string, key: string) => string | undefined) => {
    for (const [key, deed] of deeds) {
      const id = key.split(" ")[0]!;
      // Also one that is back by now: its sender never knew that it had arrived.
      const isGone = truth.get(id)?.text === DELETED || forgotten.has(id) || people.deletions.has(id);
      const mayBeLost = deed.restores < restores && !(deeds === people.texts && goesAgain(id, deed));
      if (isGone || deed.phone === null || deed.result === null || mayBeLost) continue;
      const result = resultOf(id, key) ?? "nothing";
      if (result !== deed.result) found.push(`${key}: "${deed.result}" has become "${result}"`);
    }
  };
  check(people.texts, (id) => truth.get(id)?.text);
  check(people.reactions, (id, key) => {
    const reactions = truth.get(id)?.reactions;
    const [, userId, emoji] = key.split(" ");
    // Which one it is can't be told when everybody who could open it has cleared the chat.
    if (reactions?.includes(`${userId} ${undefined}`)) return people.reactions.get(key)!.result!;
    return reactions && (reactions.includes(`${userId} ${emoji}`) ? "set" : "unset");
  });
  for (const [id, deed] of people.deletions) {
    const text = truth.get(id)?.text ?? DELETED; // it may never have left the phone
    const isSure = deed.result !== null && (deed.restores === restores || goesAgain(id, deed));
    if (isSure && text !== DELETED) found.push(`${id} was deleted and says "${text}"`);
  }
  return found;
}

/** Texts that have changed places since they were written. */
function turnedRound({ written, refused }: People, truth: Truth): string[] {
  const found: string[] = [];
  for (const [place, ids] of written) {
    const there = ids.filter((id) => truth.has(id) && !refused.has(id));
    const wrong = there.find(
      (id, index) => index > 0 && truth.get(id)!.seq < truth.get(there[index - 1]!)!.seq,
    );
    if (wrong) found.push(`${place}: ${wrong} stands before what was written earlier`);
  }
  return found;
}
