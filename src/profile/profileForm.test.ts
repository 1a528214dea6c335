/*
 * Pins down how the profile form is read, compared and changed, and which links count as web
 * addresses. The cases for reading lay a few fields over a blank form and compare the whole
 * result, be it a problem or the data to save. The others cover saving only differences, choosing
 * a month, and naming links.
 */
import { expect, test } from "vitest";
import type { Me } from "../model/account";
import { changesTo, type ProfileForm, readProfile, withMonth } from "./profileForm";
import { linkLabel, webLinkFrom } from "./webLink";

/**
 * Blank in both ways, with and without a space, so that trimming is tested along with emptiness.
 */
const empty: ProfileForm = { bio: " ", city: "", month: null, day: null, links: ["", " ", ""] };
const nothing = { bio: null, city: null, birthday: null, links: [] };

test.each<[string, Partial<ProfileForm>, unknown]>([
  ["blanks are nothing", {}, nothing],
  ["a month needs its day", { month: 3 }, { kind: "day" }],
  ["a day without its month is no birthday", { day: 7 }, nothing],
  ["29 February is a birthday", { month: 2, day: 29 }, { ...nothing, birthday: "02-29" }],
  [
    "links get what they need",
    { links: [" ana.example ", "", "HTTP://Ben.example"] },
    { ...nothing, links: ["https://ana.example", "HTTP://Ben.example"] },
  ],
  ["one word is no address", { links: ["a.example", "photos", ""] }, { kind: "link", link: "photos" }],
  ["nor are two", { links: ["my page.example", "", ""] }, { kind: "link", link: "my page.example" }],
])("%s", (_rule, changes, result) => {
  expect(readProfile({ ...empty, ...changes })).toEqual(result);
});

test("only what was changed is saved, so that another device's changes stay", () => {
  const before = { bio: "Coffee", city: null, birthday: "02-29", links: ["https://ana.example"] } as Me;
  const { bio, birthday, links } = before;
  // The links are copied on purpose: an equal list in a new array must not count as a change.
  expect(changesTo(before, { bio, city: "Lisbon", birthday, links: [...links] })).toEqual({ city: "Lisbon" });
  // Clearing a field is a change and is sent as null or an empty list; the city was null before,
  // so it stays out.
  expect(changesTo(before, { bio: null, city: null, birthday, links: [] })).toEqual({ bio: null, links: [] });
});

test("a shorter month takes its last day, and the same month again takes the birthday back", () => {
  const inApril = withMonth({ ...empty, month: 3, day: 31 }, 4);
  expect(inApril).toMatchObject({ month: 4, day: 30 });
  // Choosing April again sets the month to null but leaves the day at 30. A day alone is read as
  // no birthday.
  expect(readProfile(withMonth(inApril, 4))).toEqual(nothing);
});

// The host begins after an "@" but ends at a slash or backslash, so an "@" behind a backslash
// belongs to the path. Null stands for no web address: the label is then the text itself.
test.each([
  ["https://www.ana.example/photos/?from=app#top", "ana.example/photos"],
  ["http://Ana.example:8080", "ana.example"],
  ["https://bank.example@evil.example/", "evil.example"],
  ["https://evil.example\\@bank.example", "evil.example\\@bank.example"],
  ["javascript:alert('https://ana.example')", null],
  ["tel:112", null],
  ["https://", null],
  ["ana.example", null],
])("%s is called %s, and opens only as a web address", (link, label) => {
  expect(linkLabel(link)).toBe(label ?? link);
  expect(webLinkFrom(link) !== null).toBe(label !== null);
});
