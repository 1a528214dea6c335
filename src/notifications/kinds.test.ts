import { afterEach, expect, test } from "vitest";
import { setAppPhase } from "../platform/appState.node";
import { setActiveConversation } from "./activeConversation";
import { notificationKinds } from "./kinds";

afterEach(() => setAppPhase("active"));

test.each([
  ["a message of another chat", { conversationId: "other" }, "active", true],
  ["one of the chat on the screen", { conversationId: "chat" }, "active", false],
  ["the same while the app is in the background", { conversationId: "chat" }, "background", true],
  ["a call, which the screen shows itself", { conversationId: "other", type: "call" }, "active", false],
  ["a birthday", {}, "active", true],
  [
    "a reminder of a message in the chat on the screen",
    { conversationId: "chat", type: "reminder" },
    "active",
    true,
  ],
] as const)("%s", (_what, data, phase, isShown) => {
  const leave = setActiveConversation("chat");
  setAppPhase(phase);
  const { isShownInFront } = notificationKinds();
  expect(isShownInFront({ title: "Ana", body: null, data })).toBe(isShown);
  expect(isShownInFront({ title: "", body: null, data })).toBe(false);
  leave();
});
