import { expect, test } from "vitest";
import { meetupFrom, placeName, stepEarlier, timePresets } from "./meetupForm";

const at = (hours: number, minutes: number) => new Date(2030, 4, 6, hours, minutes).getTime();
const clock = (time: number) => new Date(time).toTimeString().slice(0, 5);

test.each([
  [at(19, 10), ["19:45", "20:15", "21:15", "20:00", "12:00"]],
  [at(19, 15), ["19:45", "20:15", "21:15", "12:00"]],
  [at(23, 50), ["00:30", "01:00", "02:00", "12:00"]],
])("times that are offered", (openedAt, times) => {
  expect(timePresets(openedAt).map((preset) => clock(preset.at))).toEqual(times);
});

test("the time steps back to the next quarter of an hour, and no further", () => {
  expect(clock(stepEarlier(at(12, 0), at(11, 31)))).toBe("11:45");
  expect(clock(stepEarlier(at(11, 45), at(11, 31)))).toBe("11:45");
});

test.each([
  [undefined, ""],
  [{ name: "Luna", street: "Elm", streetNumber: "5", city: "Bonn", district: "Süd" }, "Luna, Bonn"],
  [{ name: "5", street: "Elm", streetNumber: "5", city: null, district: "Süd" }, "Elm, Süd"],
  [{ name: null, street: null, streetNumber: null, city: "", district: "Süd" }, ""],
])("names a place %#", (address, name) => {
  expect(placeName(address)).toBe(name);
});

test("nothing is sent without a place and a title, and a blank place is left out", () => {
  const form = { center: { lat: 1, lng: 2 }, title: " Tacos ", place: "  ", at: 0 };
  const at = "1970-01-01T00:00:00.000Z";
  expect(meetupFrom(form)).toEqual({ type: "meetup", title: "Tacos", lat: 1, lng: 2, at });
  expect([meetupFrom({ ...form, center: null }), meetupFrom({ ...form, title: " " })]).toEqual([null, null]);
});
