import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { useAuthStore } from "../../auth/authStore";
import { db } from "../../db/connection";
import { conversations } from "../../db/schema/chats";
import type { Me } from "../../model/account";
import type { CallState } from "../../model/callState";
import { uuidv7 } from "../../model/ids";
import { setAppPhase } from "../../platform/appState.node";
import { callPhone } from "../../platform/callNotices.node";
import { useCallStore } from "../callStore";
import { bindNativeCalls } from "./bindNativeCalls";

let unbind: () => void;
let call: CallState;

beforeEach(() => {
  const startedAt = new Date().toISOString();
  call = {
    ...{ conversationId: uuidv7(), callId: uuidv7(), kind: "voice", state: "ringing" },
    ...{ startedBy: "ana", startedAt, answeredAt: null, participants: ["ana"], ringing: ["me"] },
  };
  useAuthStore.setState({ me: { id: "me" } as Me });
  setAppPhase("background");
  unbind = bindNativeCalls();
});
afterEach(() => {
  unbind();
  useCallStore.getState().reset();
  callPhone.ringing.clear();
});

const { apply, setJoined, dismiss, replaceAll } = useCallStore.getState();
const ringing = () => [...callPhone.ringing.keys()];
const settled = () => new Promise((resolve) => setTimeout(resolve, 5));

test.each<[what: string, happens: () => void]>([
  ["the caller gives up", () => apply({ ...call, state: "ended", ringing: [] })],
  ["another device answers", () => apply({ ...call, state: "active", ringing: [] })],
  ["the service no longer knows of it", () => replaceAll([])],
  ["the app comes to the front", () => setAppPhase("active")],
])("a ring in the background stops when %s, even at once", async (_, happens) => {
  apply(call);
  await vi.waitFor(() => expect(ringing()).toEqual([call.callId]));
  happens();
  await vi.waitFor(() => expect(ringing()).toEqual([]));

  apply({ ...call, callId: uuidv7() });
  setJoined(null);
  useCallStore.getState().reset();
  await settled();
  expect(ringing()).toEqual([]);
});

test("each ring is heard once, and none that was turned down", async () => {
  apply(call);
  await vi.waitFor(() => expect(ringing()).toHaveLength(1));
  callPhone.ringing.clear(); // swiped away
  apply({ ...call, reached: ["me"] });
  const other = { ...call, callId: uuidv7(), conversationId: uuidv7() };
  dismiss(other.callId);
  apply(other);
  await settled();
  expect(ringing()).toEqual([]);
});

test("a muted chat is silent, unless its owner wants to hear calls there", async () => {
  const { conversationId: id } = call;
  db.insert(conversations)
    .values({ id, kind: "direct", createdAt: 1, updatedAt: 1, mutedUntil: Date.now() + 60_000 })
    .run();
  apply(call);
  await settled();
  expect(ringing()).toEqual([]);
  useAuthStore.setState({ me: { id: "me", ringInMutedChats: true } as Me });
  apply({ ...call });
  await vi.waitFor(() => expect(ringing()).toEqual([call.callId]));
});
