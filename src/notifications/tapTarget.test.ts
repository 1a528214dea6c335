import { expect, test } from "vitest";
import { tapTarget } from "./tapTarget";

test.each([
  [{ conversationId: "c" }, { chat: "c" }],
  [{ path: "/chat/c" }, { chat: "c" }],
  [{ path: "/chat/a%20b?messageId=m" }, { chat: "a b", messageId: "m" }],
  [{ path: "/chat/%zz", conversationId: "c" }, { chat: "c" }],
  [{ path: "/chat/c?messageId=m&x=1" }, { path: "/chat/c?messageId=m&x=1" }],
  [{ path: "/user/u" }, { path: "/user/u" }],
  [{ path: "//elsewhere.example" }, null],
  [{ path: "https://elsewhere.example" }, null],
  [null, null],
])("%j leads to %j", (data, target) => {
  expect(tapTarget(data)).toEqual(target);
});
