import { describe, expect, test } from "vitest";
import { ACCENTS } from "./accents";
import { Colors } from "./colors";
import { isWhiteReadableOn, whiteContrast } from "./contrast";

test.each([
  ["#FFFFFF", 1, false],
  ["#000000", 21, true],
  ["#949494", 3.03, true],
  ["#959595", 2.995, false],
])("white on %s has contrast %f", (color, contrast, isReadable) => {
  expect(whiteContrast(color)).toBeCloseTo(contrast, 2);
  expect(isWhiteReadableOn(color)).toBe(isReadable);
});

describe("accents", () => {
  test.each([
    ["ocean", "#1E98FC", "#2F97FD"],
    ["sunset", "#F36C2C", "#F56A35"],
    ["forest", "#23A969", "#20A970"],
    ["rose", "#F45F9F", "#EE659A"],
    ["graphite", "#5A6275", "#6B7488"],
  ] as const)("%s ends its gradient where white is still readable", (name, light, dark) => {
    expect(ACCENTS[name].light).toMatchObject({ gradientEnd: light, onAccent: "#FFFFFF" });
    expect(ACCENTS[name].dark).toMatchObject({ gradientEnd: dark, onAccent: "#0B0E17" });
  });

  test("violet is the palettes' own", () => {
    expect(Colors.dark).toMatchObject(ACCENTS.violet.dark);
  });
});
