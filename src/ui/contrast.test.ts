/*
 * Checks the contrast arithmetic at its limits, then the accents built with it, and last each fill
 * of the merged themes in both schemes.
 */
import { describe, expect, test } from "vitest";
import { ACCENTS } from "./accents";
import { Colors } from "./colors";
import { DARK_INK, inkOn, isWhiteReadableOn, whiteContrast } from "./contrast";

// The two greys are neighbours on either side of the limit of 3.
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
    // `toMatchObject` lets the palette have more keys than the accent.
    expect(Colors.dark).toMatchObject(ACCENTS.violet.dark);
  });
});

/** What texts lie on: the accent itself, both ends of the main button, the button that warns, and marks in lists. */
const FILLS = ["accent", "gradientStart", "gradientEnd", "danger", "textTertiary", "success"] as const;

test.each(
  Object.entries(ACCENTS).flatMap(([name, accent]) =>
    (["light", "dark"] as const).map(
      (scheme) => [name, scheme, { ...Colors[scheme], ...accent[scheme] }] as const,
    ),
  ),
)("everything that lies on colour can be read: %s, %s", (_name, _scheme, theme) => {
  for (const fill of FILLS) {
    // One text runs across the whole gradient, so its end is tested with the ink chosen for its
    // start.
    const ink =
      fill === "accent" ? theme.onAccent : inkOn(theme[fill === "gradientEnd" ? "gradientStart" : fill]);
    const lighter = whiteContrast(ink === DARK_INK ? DARK_INK : theme[fill]);
    // Both values are contrasts with white, so their quotient is the contrast between ink and
    // fill: 19 for the ink and 2 for the fill would give 9.5.
    const contrast = ink === DARK_INK ? lighter / whiteContrast(theme[fill]) : lighter;
    expect(contrast, fill).toBeGreaterThanOrEqual(3);
  }
});
