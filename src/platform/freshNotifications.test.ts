import { expect, test } from "vitest";
import { withFreshList } from "./freshNotifications";
import type { ShownNotification } from "./notificationContract";

test("what was just shown or dismissed is known before the system lists it so", async () => {
  let time = 0;
  const old: ShownNotification = { id: "old", title: null, data: {}, shownAt: 0 };
  const list = withFreshList(
    { shown: async () => [old], show: async () => {}, dismiss: async () => {} },
    () => time,
  );
  const ids = async () => (await list.shown()).map(({ id }) => id);
  await list.show("new", { body: "Hi", data: {}, channel: "messages" });
  expect(await ids()).toEqual(["old", "new"]);
  await list.dismiss("old");
  expect(await ids()).toEqual(["new"]);
  time = 3000;
  expect(await ids()).toEqual(["old"]);
});
