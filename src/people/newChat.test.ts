/*
 * Runs startDirect and startGroup against stubbed endpoints and checks what each attempt returns,
 * a chat id or null, together with the titles left in the ask store. Spies and questions are reset
 * before each test, so a test can compare the whole list of titles.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { db } from "../db/connection";
import { addMember } from "../db/testing/rows";
import { ApiError } from "../foundation/api";
import { api } from "../foundation/endpoints";
import { conversationView, memberView } from "../sync/testing/records";
import { useAskStore } from "../ui/ask";
import { startDirect, startGroup } from "./newChat";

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

test("a direct chat is with whom it was asked for", async () => {
  const [me, ben, eve] = ["me", "ben", "eve"];
  // Stubs the service to answer with this kind and these members; the chat asked for is always the
  // one with ben.
  const answer = (kind: "direct" | "group", ...people: string[]) => {
    const members = people.map((userId) => memberView(userId));
    vi.spyOn(api.conversations, "createDirect").mockResolvedValue({ ...made, kind, members });
    return startDirect(ben, me);
  };
  expect(await answer("direct", me, ben)).toBe(made.id);
  // Somebody else instead of ben, somebody besides him, and nobody but oneself.
  for (const people of [[me, eve], [me, ben, eve], [me]])
    expect(await answer("direct", ...people)).toBeNull();
  expect(await answer("group", me, ben)).toBeNull();
  // One that this phone shows with somebody else.
  addMember(db, made.id, eve);
  // The same answer was accepted at first; now eve's row on this phone rules it out.
  expect(await answer("direct", me, ben)).toBeNull();
  // Three wrong member lists, one wrong kind and one conflict with the local rows.
  expect(told()).toEqual(Array(5).fill("Could not start chat"));
});

test("a group that could not be put into its community is there all the same", async () => {
  // Only the second request fails: createGroup still resolves as set up in beforeEach.
  vi.spyOn(api.conversations, "setInCommunity").mockRejectedValue(refused);
  expect(await startGroup({ ...group, memberIds: [], communityId: "club" }, "me")).toBe(made.id);
  expect(told()).toEqual(["The group is ready, but could not be put into the community"]);
});

// Each row breaks one requirement and meets the others, so the title shows which check stopped it.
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
