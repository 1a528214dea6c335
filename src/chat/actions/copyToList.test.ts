/*
 * Runs `copyToList` against a started service and a real sync engine, with only the copying of
 * files mocked. A first try breaks off halfway and must leave no message behind; a second must
 * then reach both people on the list exactly once per photo.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { logIn, startService } from "../../../service/testing/people";
import { useBroadcastStore } from "../../broadcast/broadcastStore";
import { db } from "../../db/connection";
import { listUsers } from "../../db/peopleQueries";
import { messages } from "../../db/schema/chats";
import { directChatWith } from "../../db/sharedChats";
import { ApiError, setApiToken } from "../../foundation/api";
import { api } from "../../foundation/endpoints";
import type { BlobView } from "../../model/media";
import { setConnectionParts, startEngine, stopEngine } from "../../sync/connection";
import { testConnectionParts } from "../../sync/testing/testDependencies";
import { useToastStore } from "../../ui/toast";
import { copyToList } from "./copyToList";

let service: Awaited<ReturnType<typeof startService>>;

beforeAll(async () => {
  setConnectionParts(testConnectionParts);
  service = await startService();
});
afterAll(async () => {
  // The engine goes first, so that it isn't left running against a closed service.
  stopEngine();
  await service.close();
});

test("a copy that fails on the way leaves everybody without, and the next try brings it to each once", async () => {
  const [, ben, cleo] = await service.join("ana", "ben", "cleo");
  const { token, user } = await logIn("ana");
  setApiToken(token);
  startEngine({ token, meId: user.id });
  // Logging in doesn't fill the local database at once. The list's chats are between these people,
  // so the test waits until all three are there.
  await expect.poll(() => listUsers(db).length).toBe(3);

  const copy = { id: "copy", mime: "image/jpeg", size: 9, thumbBlobId: null } as unknown as BlobView;
  // The lasting answer, used whenever no one-time answer is queued.
  const copying = vi.spyOn(api.media, "copy").mockResolvedValue(copy);
  const content = { type: "image", attachments: [{ blobId: "photo", mime: "image/jpeg", size: 9 }] };
  const photo = { kind: "image", content } as const;
  const list = { id: "list", name: "News", userIds: [ben.userId, cleo.userId], createdAt: 0 };
  const sentTo = () => db.select({ chatId: messages.conversationId }).from(messages).all();

  // Two photos for two people take four copies. Both of Ben's succeed and Cleo's first fails, so
  // the failure comes when one person's copies are complete.
  copying.mockResolvedValueOnce(copy).mockResolvedValueOnce(copy);
  copying.mockRejectedValueOnce(new ApiError(0, "network", "No network"));
  await expect(copyToList([photo, photo], list, user.id)).rejects.toThrow("No network");
  expect(sentTo()).toEqual([]);

  // The three one-time answers are used up by now, so all four copies succeed.
  await copyToList([photo, photo], list, user.id);
  const [toBen, toCleo] = [ben, cleo].map(({ userId }) => directChatWith(db, user.id, userId)?.id);
  // Two rows per chat, person by person. Had the first try sent Ben's copies, he would appear four
  // times.
  expect(sentTo().map(({ chatId }) => chatId)).toEqual([toBen, toBen, toCleo, toCleo]);
  expect(useToastStore.getState().message).toBe("Sent to 2 chats");
  expect(useBroadcastStore.getState().sent).toMatchObject([{ preview: "📷 Photo", chats: 2 }]);
});
