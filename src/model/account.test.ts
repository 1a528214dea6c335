import { expect, test } from "vitest";
import {
  CrashReport,
  inviteLink,
  MonthDay,
  ProfileLink,
  PublicUser,
  RegisterRequest,
  UpdateMeRequest,
} from "./account";
import { uuidv7 } from "./ids";
import { faultsOf } from "./testing/faultsOf";

const SignUpForm = RegisterRequest.omit({ device: true });
const form = {
  inviteCode: " BV-ABCD-EFGH ",
  username: " Bob_7 ",
  password: " 7 chars",
  displayName: " Bob ",
};

test("a sign-up is sent trimmed, but its password as typed", () => {
  expect(SignUpForm.parse(form)).toEqual({
    inviteCode: "BV-ABCD-EFGH",
    username: "bob_7",
    password: " 7 chars",
    displayName: "Bob",
  });
});

test.each([
  [{ username: "al" }, "username: Use at least 3 characters"],
  [{ username: "bob.7" }, "username: Only lowercase letters, digits and underscores"],
  [{ password: "seven77" }, "password: Use at least 8 characters"],
  [{ password: "p".repeat(129) }, "password: Use at most 128 characters"],
  [{ displayName: "  " }, "displayName: This cannot be empty"],
])("a sign-up with %j is told %j", (typed, fault) => {
  expect(faultsOf(SignUpForm, { ...form, ...typed })).toEqual([fault]);
});

test.each([
  ["02-29", []],
  ["12-31", []],
  ["02-30", ["Not a day of the year"]],
  ["04-31", ["Not a day of the year"]],
  ["00-10", ["Not a day of the year"]],
  ["13-01", ["Not a day of the year"]],
  ["01-00", ["Not a day of the year"]],
])("the birthday %s gives %j", (birthday, faults) => {
  expect(faultsOf(MonthDay, birthday)).toEqual(faults);
});

test.each([
  ["https://ana.example", []],
  [" HTTP://ana.example/a.b?c ", []],
  ["https://localhost", ["Links start with https://"]],
  ["https://.example", ["Links start with https://"]],
  ["https://example.", ["Links start with https://"]],
  ["https://ana.example and more", ["Links start with https://"]],
  ["javascript:alert(1).x", ["Links start with https://"]],
  [`https://a.${"a".repeat(191)}`, ["Use at most 200 characters"]],
])("the profile link %j gives %j", (link, faults) => {
  expect(faultsOf(ProfileLink, link)).toEqual(faults);
});

test("refuses a huge link at once", () => {
  const before = process.threadCpuUsage();
  expect(ProfileLink.safeParse(`https://${".a".repeat(100_000)} .`).success).toBe(false);
  expect(process.threadCpuUsage(before).user).toBeLessThan(500_000);
});

test("a profile change may clear the status but not set an empty one", () => {
  const status = { emoji: null, text: "   ", expiresAt: null };
  expect(faultsOf(UpdateMeRequest, { status })).toEqual(["status: A status needs an emoji or some text"]);
  expect(faultsOf(UpdateMeRequest, { status: { ...status, emoji: "🌴" } })).toEqual([]);
  expect(faultsOf(UpdateMeRequest, { status: null })).toEqual([]);
  expect(faultsOf(UpdateMeRequest, {})).toEqual([]);
});

test("a user without the newer members reads as one who left them empty", () => {
  const user = {
    id: uuidv7(),
    username: "ana",
    displayName: "Ana",
    avatarBlobId: null,
    locationSharing: false,
    createdAt: new Date().toISOString(),
  };
  expect(PublicUser.parse({ ...user, addedNextYear: 1 })).toEqual({
    ...user,
    deleted: false,
    status: null,
    bio: null,
    city: null,
    birthday: null,
    links: [],
    coverBlobId: null,
  });
});

test("a crash report is dated in UTC", () => {
  const report = { kind: "js", fatal: true, message: "", appVersion: "1", os: "15" };
  expect(faultsOf(CrashReport, { ...report, at: "2026-03-01T09:05:07.123Z" })).toEqual([]);
  expect(faultsOf(CrashReport, { ...report, at: "2026-03-01T09:05:07+01:00" })).toEqual([
    "at: Not a time in UTC",
  ]);
});

test("an invite link stands on any way of writing the server's address", () => {
  expect(inviteLink("https://tolvex.example//", "BV-ABCD-EFGH")).toBe(
    "https://tolvex.example/join#BV-ABCD-EFGH",
  );
});
