import { beforeEach, expect, test, vi } from "vitest";
import { ApiError } from "../foundation/api";
import { api } from "../foundation/endpoints";
import { conversationView } from "../sync/testing/records";
import { useAskStore } from "../ui/ask";
import { startGroup } from "./newChat";

const made = conversationView();
const refused = new ApiError(403, "forbidden", "Not allowed");
const group = { kind: "group" as const, name: " Trip ", memberIds: ["ben"] };

beforeEach(() => {
  vi.restoreAllMocks();
  useAskStore.setState({ asked: [] });
  vi.spyOn(api.conversations, "createGroup").mockResolvedValue(made);
});

function told() {
  return useAskStore.getState().asked.map(({ question }) => question.title);
}

test("a group that could not be put into its community is there all the same", async () => {
  vi.spyOn(api.conversations, "setInCommunity").mockRejectedValue(refused);
  expect(await startGroup({ ...group, memberIds: [], communityId: "club" }, "me")).toBe(made.id);
  expect(told()).toEqual(["The group is ready, but could not be put into the community"]);
});

test.each([
  ["a group", { ...group, name: "  " }, "Give the group a name"],
  ["a group", { ...group, memberIds: [] }, "Pick at least one friend"],
  ["a channel", { ...group, kind: "channel" as const, name: "" }, "Give the channel a name"],
])("%s that lacks something is not asked for", async (_kind, wanted, title) => {
  expect(await startGroup(wanted, "me")).toBeNull();
  expect(told()).toEqual([title]);
  expect(api.conversations.createGroup).not.toHaveBeenCalled();
});

test("a channel starts without friends", async () => {
  await startGroup({ kind: "channel", name: "News", memberIds: [] }, "me");
  const request = { name: "News", memberIds: [], variant: "channel" };
  expect(api.conversations.createGroup).toHaveBeenCalledWith(request);
});
