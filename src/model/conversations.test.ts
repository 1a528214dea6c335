/*
 * Holds the rules for conversation requests, group rights and paging to fixed examples. Requests
 * go through their schemas, and the exact refusal messages are compared where a refinement makes
 * them. The role helpers are tried with each role of MemberRole.options, so the expected lists
 * follow that enum's order.
 */
import { expect, test } from "vitest";
import {
  allows,
  canRemoveMember,
  GroupPermissions,
  MuteRequest,
  OrganizeRequest,
  PageQuery,
  UpdateConversationRequest,
  UpdatePermissionsRequest,
} from "./conversations";
import { MemberRole } from "./enumerations";
import { faultsOf } from "./testing/faultsOf";

const until = "2036-01-01T00:00:00.000Z";
const endless = "A mute needs an end (far ahead for “until I turn it back on”)";

// An unknown key alone still gives "Nothing to update", because the object schema strips it before
// the refinement runs. An explicit null is a change, so expireSeconds: null passes.
test.each([
  ["UpdateConversationRequest", UpdateConversationRequest, {}, ["Nothing to update"]],
  ["UpdateConversationRequest", UpdateConversationRequest, { unheardOf: 1 }, ["Nothing to update"]],
  ["UpdateConversationRequest", UpdateConversationRequest, { expireSeconds: null }, []],
  ["UpdateConversationRequest", UpdateConversationRequest, { expireSeconds: 3600 }, []],
  ["MuteRequest", MuteRequest, { until: null, level: "none" }, [endless]],
  ["MuteRequest", MuteRequest, { until: null, level: "all" }, []],
  ["MuteRequest", MuteRequest, { until: null }, []],
  ["MuteRequest", MuteRequest, { until, level: "none" }, []],
  ["OrganizeRequest", OrganizeRequest, {}, ["Nothing to change"]],
  [
    "OrganizeRequest",
    OrganizeRequest,
    { pinned: true, archived: true },
    ["A chat cannot be pinned and archived"],
  ],
  ["OrganizeRequest", OrganizeRequest, { pinned: true, archived: false }, []],
  ["UpdatePermissionsRequest", UpdatePermissionsRequest, {}, ["Nothing to change"]],
  ["UpdatePermissionsRequest", UpdatePermissionsRequest, { postMessages: "admins" }, []],
])("%s %#: %o gives %j", (_name, schema, request, faults) => {
  expect(faultsOf(schema, request)).toEqual(faults);
});

// 7 and 7200 are not among the lifetimes; "3600" is a valid lifetime as text, and a literal does
// not convert it.
test.each([7, 7200, "3600"])("messages cannot disappear after %j seconds", (expireSeconds) => {
  expect(UpdateConversationRequest.safeParse({ expireSeconds }).success).toBe(false);
});

test("owners remove everyone but owners, admins remove members, members nobody", () => {
  // The outer list goes by who removes, the inner one by who can be removed.
  const removable = MemberRole.options.map((actor) =>
    MemberRole.options.filter((member) => canRemoveMember(actor, member)),
  );
  expect(removable).toEqual([["admin", "member"], ["member"], []]);
});

test("what is left to admins is open to owners, closed to members", () => {
  expect(MemberRole.options.filter((role) => allows("admins", role))).toEqual(["owner", "admin"]);
  expect(MemberRole.options.filter((role) => allows("everyone", role))).toEqual(MemberRole.options);
});

test("permissions that a group never set are everyone's", () => {
  // Defaults fill missing keys and leave the given "admins" alone.
  expect(GroupPermissions.parse({ pinMessages: "admins" })).toEqual({
    addMembers: "everyone",
    editInfo: "everyone",
    pinMessages: "admins",
  });
});

test("a page query reads numbers from the text of an address", () => {
  expect(PageQuery.parse({ limit: "200", afterSeq: "0" })).toEqual({ limit: 200, afterSeq: 0 });
  // 201 is one above the largest page, "many" coerces to NaN, and 9007199254740992 is 2 to the
  // power of 53, one past the largest safe integer.
  for (const query of [
    { limit: "201" },
    { limit: "many" },
    { beforeSeq: "0" },
    { beforeSeq: "9007199254740992" },
  ]) {
    expect(PageQuery.safeParse(query).success).toBe(false);
  }
});
