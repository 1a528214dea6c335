/*
 * Plays two pairs of quick reactions through reactToMoment against a stubbed fetch whose answers
 * the test gives by hand. After each answer it compares the moment's row in an in-memory database
 * with what should be on screen.
 */
import { eq } from "drizzle-orm";
import { expect, test, vi } from "vitest";
import { openDatabase } from "../../db/openDatabase";
import { moments } from "../../db/schema/places";
import { reactToMoment } from "./reactToMoment";

test("reactions reach the service in their order, and a refused one gives way to what the service has", async () => {
  const { db } = openDatabase(":memory:");
  db.insert(moments)
    .values({ id: "moment", userId: "ben", createdAt: 0, expiresAt: 1, myReaction: "👏" })
    .run();
  const reaction = () => db.select().from(moments).where(eq(moments.id, "moment")).get()?.myReaction;
  // Each request is kept here with the means to answer it, so both reactions of a pair can be
  // under way before the first is decided.
  const answers: { emoji: string; isTaken: (status: number) => void }[] = [];
  vi.stubGlobal("fetch", (_: string, { body }: RequestInit) => {
    const { emoji } = JSON.parse(String(body));
    return new Promise<Response>((resolve) => {
      answers.push({ emoji, isTaken: (status) => resolve(new Response("{}", { status })) });
    });
  });
  const answer = async (emoji: string, status: number) => {
    // The request must have gone out first: the second of a pair waits for the first one's answer.
    await vi.waitFor(() => expect(answers.at(-1)?.emoji).toBe(emoji));
    answers.at(-1)!.isTaken(status);
  };

  const first = reactToMoment(db, "moment", "🔥");
  const second = reactToMoment(db, "moment", "😂");
  await answer("🔥", 500);
  await expect(first).rejects.toThrow();
  // The refused 🔥 is no longer what shows, so 😂 stays. When 😂 is refused too, the 👏 from the start
  // returns.
  expect(reaction()).toBe("😂");
  await answer("😂", 500);
  await expect(second).rejects.toThrow();
  expect(reaction()).toBe("👏");

  const third = reactToMoment(db, "moment", "😮");
  const fourth = reactToMoment(db, "moment", "😢");
  await answer("😮", 200);
  await third;
  await answer("😢", 500);
  await expect(fourth).rejects.toThrow();
  // 😮 was taken, so it is what the refusal of 😢 falls back to, not 👏.
  expect(reaction()).toBe("😮");
  vi.unstubAllGlobals();
});
