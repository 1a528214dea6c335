import type { Deed, People } from "./People";
import { DELETED, type Seen, seenByService, seenOn } from "./seen";
import type { World } from "./World";

/** What phones show otherwise than the service has it, and what people did that came to nothing. */
export function differences(world: World): string[] {
  const forgotten = new Set(world.forgotten);
  const truth = new Map<string, Seen>();
  const found: string[] = [];
  for (const phone of world.phones) {
    for (const chat of world.chatsOf(phone)) {
      const expected = seenByService(world, chat);
      for (const message of expected) truth.set(message.id, message);
      const shown = seenOn(phone, chat);
      // A message can't be sent any more when the service forgot a file that was already there.
      for (const { id, files } of shown) if (files.some((file) => forgotten.has(file))) forgotten.add(id);
      found.push(...compare(phone.name, shown, expected, forgotten));
    }
  }
  return [...found, ...lostDeeds(world.people, truth, forgotten, world.restores)];
}

/** Only a phone that had them may show messages that the service forgot. */
function compare(phoneName: string, shown: Seen[], expected: Seen[], forgotten: Set<string>): string[] {
  const known = new Set(expected.map(({ id }) => id));
  const found = shown
    .filter(({ id, text }) => !known.has(id) && !forgotten.has(id) && text !== DELETED)
    .map((message) => `${phoneName} shows what never reached the service: ${JSON.stringify(message)}`);

  const here = shown.filter(({ id }) => known.has(id));
  const there = expected.map((message) => {
    const own = here.find(({ id }) => id === message.id);
    // Whoever was told of a deletion keeps to it, also when the service forgets it.
    const isStillDeleted = own?.text === DELETED && forgotten.has(`deletion of ${message.id}`);
    const isOwnChange = forgotten.has(`change of ${message.id} on ${phoneName}`);
    return own && (isStillDeleted || isOwnChange) ? own : message;
  });
  for (let place = 0; place < Math.max(here.length, there.length); place++) {
    const [own, right] = [here, there].map((list) => JSON.stringify(list[place]));
    if (own !== right) return [...found, `${phoneName} shows ${own}\n  in place of ${right}`];
  }
  return found;
}

/** What was done last and is not to be seen, although the service never went back since. */
function lostDeeds(
  people: People,
  truth: Map<string, Seen>,
  forgotten: Set<string>,
  restores: number,
): string[] {
  const found: string[] = [];
  const check = (deeds: Map<string, Deed>, resultOf: (message: Seen, key: string) => string) => {
    for (const [key, deed] of deeds) {
      const id = key.split(" ")[0];
      const message = truth.get(id);
      // Also one that is back by now: its sender never knew that it had arrived.
      const isGone = message?.text === DELETED || forgotten.has(id);
      if (
        isGone ||
        deed.phone === null ||
        deed.result === null ||
        deed.restores < restores ||
        people.deletions.has(id)
      )
        continue;
      const result = message ? resultOf(message, key) : "nothing";
      if (result !== deed.result) found.push(`${key}: "${deed.result}" has become "${result}"`);
    }
  };
  check(people.texts, ({ text }) => text);
  check(people.reactions, ({ reactions }, key) => {
    return reactions.includes(key.slice(key.indexOf(" ") + 1)) ? "set" : "unset";
  });
  for (const [id, deed] of people.deletions) {
    const text = truth.get(id)?.text ?? DELETED; // it may never have left the phone
    const isSure = deed.result !== null && deed.restores === restores;
    if (isSure && text !== DELETED) found.push(`${id} was deleted and says "${text}"`);
  }
  return found;
}
