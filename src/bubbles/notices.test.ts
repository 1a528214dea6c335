/*
 * Checks the wording of notices and calls as different readers see them. Each notice is read by
 * Ann, Bo and Cy in turn, since the same event is worded differently for the one who acted, the
 * one it is about and a bystander.
 */
import { expect, test } from "vitest";
import { callText, systemText } from "./notices";

/**
 * The empty name is there to show that it falls back to "Someone", just as a missing id does.
 */
const people = new Map(
  Object.entries({ ann: "Ann", bo: "Bo", cy: "Cy", nameless: "" }).map(([id, displayName]) => [
    id,
    { displayName },
  ]),
);

/** How Ann, Bo and Cy read the same notice. */
function readBy(notice: object) {
  return ["ann", "bo", "cy"].map((reader) => systemText({ type: "system", ...notice }, people, reader));
}

// Texts stand in the order Ann, Bo, Cy. "constructor" is a name that plain objects inherit, so it
// would expose a lookup by key that forgets this; it must read as an unknown event.
test.each([
  ["member.added", { actorId: "ann", userId: "bo" }, ["You added Bo", "Ann added you", "Ann added Bo"]],
  ["member.added", { actorId: "ann", userId: "ann" }, ["You created the group", "Ann created the group"]],
  ["member.added", { actorId: "ann", userId: "ann", via: "link" }, ["You joined using the group link"]],
  [
    "member.added",
    { actorId: "ann", userId: "bo", history: true },
    ["You added Bo and shared recent messages"],
  ],
  ["member.left", { actorId: "ann", userId: "bo" }, ["You removed Bo", "Ann removed you", "Ann removed Bo"]],
  ["member.left", { userId: "bo" }, ["Bo left", "You left"]],
  ["member.role", { actorId: "ann", userId: "bo", role: "member" }, ["You removed Bo as admin"]],
  [
    "member.role",
    { actorId: "ann", userId: "bo", role: "owner" },
    ["Bo is now the owner", "You are now the owner"],
  ],
  ["conversation.renamed", { actorId: "nameless" }, ["Someone named the group “”"]],
  ["conversation.expiry", { actorId: "ann", expireSeconds: 0 }, ["You turned off disappearing messages"]],
  ["conversation.expiry", { expireSeconds: 28_800 }, ["Someone set disappearing messages to 8 h"]],
  ["conversation.permission", { actorId: "bo", permission: "x", value: "admins" }, ["", ""]],
  ["conversation.posting", { actorId: "bo", value: "admins" }, ["Bo let only admins send messages"]],
  [
    "expense.added",
    { actorId: "bo", name: "Taxi", amountMinor: 1250, currency: "EUR" },
    ["Bo added “Taxi” · €12.50"],
  ],
  ["expense.added", { actorId: "ann", amountMinor: 1250, currency: null }, ["You added an expense · "]],
  [
    "expense.added",
    { actorId: "cy", userId: "ann", transferTo: "bo", amountMinor: 500, currency: "EUR" },
    ["You paid Bo €5.00", "Ann paid you €5.00", "Ann paid Bo €5.00"],
  ],
  ["constructor", { actorId: "ann" }, ["", "", ""]],
])("%s %j", (event, notice, texts) => {
  // A row may list fewer than three texts; the readers left out are not compared.
  expect(readBy({ event, ...notice }).slice(0, texts.length)).toEqual(texts);
});

// 3,725,000 ms are 1 h 2 min 5 s, and the seconds are dropped.
test.each([
  [{ kind: "video", missed: false, durationMs: 3_725_000 }, "Video call · 1 h 02 min"],
  [{ kind: "voice", missed: true, startedBy: "bo" }, "Missed voice call"],
  [{ kind: "voice", missed: true, busy: [] }, "Voice call · no answer"],
  [{ kind: "voice", missed: true, busy: ["bo"] }, "Voice call · busy"],
] as const)("call %j", (call, text) => {
  // Ann reads and, unless the row says otherwise, also started the call. The spread makes a
  // mutable copy of the readonly array from "as const".
  expect(
    callText({ startedBy: "ann", ...call, busy: "busy" in call ? [...call.busy] : undefined }, "ann"),
  ).toBe(text);
});
