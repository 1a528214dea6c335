/*
 * Checks the pure list functions behind the wheel and the draw, above all what they do with
 * blanks, duplicates and a full list.
 */
import { expect, test } from "vitest";
import { distinctChoices, withIdea, withOrWithout } from "./choices";

/**
 * The strings "0" to "11". The tests below need this to be a full list, so its length has to match
 * MAX_GAME_OPTIONS.
 */
const twelve = Array.from({ length: 12 }, (_, index) => String(index));

test("the wheel takes each choice once, in the order of the fields", () => {
  expect(distinctChoices(["Sushi ", "", "Tacos", " Sushi", "  "])).toEqual(["Sushi", "Tacos"]);
});

test("an idea goes into the first blank field, or into a new one while there is room", () => {
  expect(withIdea(["Sushi", " ", ""], "Tacos")).toEqual(["Sushi", "Tacos", ""]);
  expect(withIdea(["Sushi"], "Tacos")).toEqual(["Sushi", "Tacos"]);
  expect(withIdea(twelve, "Tacos")).toEqual(twelve);
});

test("at most twelve are in the draw, in the order in which they came", () => {
  expect(withOrWithout(twelve, "ana")).toEqual(twelve);
  // Taking out "0" leaves eleven, so there is room again and the newcomer goes to the end.
  expect(withOrWithout(withOrWithout(twelve, "0"), "ana").at(-1)).toBe("ana");
});
