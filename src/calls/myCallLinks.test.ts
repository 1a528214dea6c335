import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { startService } from "../../service/testing/people";
import { api } from "../foundation/endpoints";
import {
  createCallLink,
  deleteMyCallLink,
  isMyCallLink,
  listMyCallLinks,
  renameMyCallLink,
  setMyCallLinkApproval,
} from "./myCallLinks";

let service: Awaited<ReturnType<typeof startService>>;
beforeAll(async () => {
  service = await startService();
  const [ana] = await service.join("ana");
  ana.api;
});
afterAll(() => service.close());

test("links keep their names from the service, and go when they are deleted", async () => {
  const create = vi.spyOn(api.callLinks, "create");
  const link = await createCallLink("Sunday");
  expect(JSON.stringify(create.mock.calls)).not.toContain("Sunday");
  const changed = await setMyCallLinkApproval(await renameMyCallLink(link, "Monday"), true);
  expect(await listMyCallLinks()).toEqual([changed]);
  expect(changed).toMatchObject({ name: "Monday", approval: true, secret: link.secret });
  await deleteMyCallLink(link.id);
  expect([await listMyCallLinks(), isMyCallLink(link.id)]).toEqual([[], false]);
});

test("a link that is made while others are listed keeps its secret; one that the service lost doesn't", async () => {
  vi.spyOn(api.callLinks, "create").mockRejectedValueOnce(new Error("No network"));
  await createCallLink(null).catch(() => {});
  const [, made] = await Promise.all([listMyCallLinks(), createCallLink(null)]);
  expect((await listMyCallLinks()).map(({ id }) => id)).toEqual([made.id]);
});
