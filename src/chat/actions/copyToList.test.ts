import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { startService } from "../../../service/testing/people";
import { useBroadcastStore } from "../../broadcast/broadcastStore";
import { db } from "../../db/connection";
import { listUsers } from "../../db/peopleQueries";
import { messages } from "../../db/schema/chats";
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
  stopEngine();
  await service.close();
});

test("a photo that can't be copied for one person reaches the others, and the sender is told", async () => {
  const [, ben, cleo] = await service.join("ana", "ben", "cleo");
  const device = { platform: "android" as const, name: "Phone", appVersion: "1.7.0" };
  const { token, user } = await api.auth.login({ username: "ana", password: "password", device });
  setApiToken(token);
  startEngine({ token, meId: user.id });
  await expect.poll(() => listUsers(db).length).toBe(3);

  const copy = { id: "copy", mime: "image/jpeg", size: 9, thumbBlobId: null } as unknown as BlobView;
  const copying = vi.spyOn(api.media, "copy").mockResolvedValue(copy);
  copying.mockRejectedValueOnce(new ApiError(0, "network", "No network"));
  const content = { type: "image", attachments: [{ blobId: "photo", mime: "image/jpeg", size: 9 }] };
  const list = { id: "list", name: "News", userIds: [ben.userId, cleo.userId], createdAt: 0 };
  await copyToList([{ kind: "image", content }], list, user.id);

  expect(db.select().from(messages).all()).toMatchObject([{ kind: "image", status: "pending" }]);
  expect(useToastStore.getState().message).toBe("Sent to 1 chat · 1 person was not reached");
  expect(useBroadcastStore.getState().sent).toMatchObject([{ preview: "📷 Photo", chats: 1 }]);
});
