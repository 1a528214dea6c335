import { z } from "zod";
import { uuidv7 } from "../../src/model/ids";
import { hashPassword } from "../accounts/passwords";
import { addUser } from "../accounts/users";
import { Change } from "../Change";
import { directChat } from "../chats/directChats";
import { createGroup } from "../chats/groups";
import { chatRow, currentMemberIds } from "../chats/membership";
import { addMessage } from "../messaging/sending";
import type { Service } from "../Service";

const MINUTE_MS = 60_000;

export const Seed = z.object({
  people: z.int().min(1),
  /** Of the first person: one with each of the others, then groups. */
  chats: z.int().min(0).default(0),
  /** In each chat, a minute apart. */
  messages: z.int().min(0).default(0),
});

/**
 * Accounts `p001`, `p002`, … with the password "password". They have no keys, so their chats stay in the clear, and
 * have read everything. Phones that are connected hear of it when they connect again.
 */
export function seed(service: Service, { people, chats, messages }: z.output<typeof Seed>) {
  // What these changes would tell is left unsaid: it could be hundreds of thousands of frames.
  const changeAt = (at: number) =>
    new Change(service.store, service.connections, at, service.settings, service.calls);
  const now = service.now();
  service.store.transaction(() => {
    const start = changeAt(now - messages * MINUTE_MS);
    const userIds = addPeople(start, people);
    for (let index = 0; index < chats; index++) {
      const other = userIds[index + 1];
      const memberIds = userIds.slice(1, 4);
      const chatId = other
        ? directChat(start, userIds[0], other)
        : createGroup(start, userIds[0], { name: `Group ${index + 2 - people}`, memberIds });
      const chat = chatRow(service.store, chatId);
      const senders = currentMemberIds(service.store, chatId);
      for (let count = 1; count <= messages; count++) {
        addMessage(changeAt(now - (messages - count) * MINUTE_MS), chat, senders[count % senders.length], {
          id: uuidv7(),
          kind: "text",
          content: { type: "text", text: textOf(count) },
        });
      }
      service.store.run(
        "update members set read_seq = (select last_seq from conversations where id = ?1) where conversation_id = ?1",
        chatId,
      );
    }
  });
}

/** From one line to a screenful, the same each time. */
function textOf(count: number): string {
  const length = count % 97 === 0 ? 300 : (count * 7919) % (count % 5 === 0 ? 60 : 12);
  const words = Array.from({ length }, (_, index) => WORDS[(count * 31 + index * 17) % WORDS.length]);
  return [`Message ${count}`, ...words].join(" ");
}

const WORDS = "the boat left early so we took a slow train along the coast and nobody minded at all".split(
  " ",
);

function addPeople(change: Change, count: number): string[] {
  const password = hashPassword("password");
  return Array.from({ length: count }, (_, index) => {
    const username = `p${String(index + 1).padStart(3, "0")}`;
    const known = change.store.first<{ id: string }>("select id from users where username = ?", username);
    if (known) return known.id;
    const id = uuidv7(change.now);
    addUser(change, id, username, `Person ${index + 1}`, password);
    return id;
  });
}
