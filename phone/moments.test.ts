import { afterAll, beforeAll, expect, test } from "vitest";
import type { Person } from "./testing/Person";
import { startPhones } from "./testing/startPhones";

let phones: Awaited<ReturnType<typeof startPhones>>;
let ana: Person;
let ben: Person;
let photo: string;

beforeAll(async () => {
  phones = await startPhones();
  photo = phones.inGallery("photo.jpg");
  [ana, ben] = await phones.newcomers("Ana", "Ben");
});
afterAll(() => phones.close());

test("words and a photo are shared, watched and answered", async () => {
  await ana.press("Share a Moment");
  await ana.press("Write something");
  await ana.write("Say something…", "Who is in for a swim?");
  await ana.press("Share Moment");
  await ana.press("Share a new Moment");
  await ana.press("Library");
  await ana.answer("a photo", photo);
  await ana.write("Add a caption…", "The lake");
  await ana.press("Share Moment");
  await expect.poll(() => phones.controls!.state({ table: "moments" })).toHaveLength(2);

  await ben.press("Ana's Moment");
  await ben.see("Who is in for a swim?");
  await ben.press("Next");
  await ben.see("The lake");
  await ben.press("Previous");
  await ben.seeNoMore("The lake");
  await new Promise((resolve) => setTimeout(resolve, 1000)); // each has five seconds
  expect(ben.seeAll(/^The lake$/)).toEqual([]);
  await ben.press("Next");
  await ben.see("The lake");
  await ben.press("React 🔥");
  await ben.press("Reply to Ana");
  await ben.see("Ana, details");
  await ana.press("Your Moment");
  await ana.press(/See who/);
  await ana.see("Viewed by");
});
