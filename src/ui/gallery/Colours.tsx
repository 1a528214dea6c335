/*
 * Shows the accents to choose from, a swatch for each listed theme colour, and two sample bubbles.
 * A pressed accent goes into the preferences store, and the subscription to that store marks the
 * chosen button. The bubbles take the colours of their text and time from `bubbleInk`, which works
 * them out from the background.
 */
import { View } from "react-native";
import { usePrefsStore } from "../../foundation/prefs";
import { ACCENTS } from "../accents";
import { Button } from "../Button";
import type { ThemeColor } from "../colors";
import { ThemedText } from "../Text";
import { bubbleInk, Radius, Spacing, useTheme } from "../theme";
import { Row } from "./Row";

/**
 * Each name is both the key into the theme and the caption under its swatch, and the type admits
 * only names of theme colours.
 */
const SHOWN: ThemeColor[] = [
  "surface",
  "surfaceRaised",
  "border",
  "accent",
  "accentSoft",
  "bubbleOut",
  "bubbleIn",
  "danger",
  "success",
  "warning",
];

export function Colours() {
  const theme = useTheme();
  // Selects the accent alone, so other preferences do not render this again. The choice is the
  // app's own setting and not a local copy.
  const accent = usePrefsStore((prefs) => prefs.accent);
  return (
    <>
      <Row>
        {Object.entries(ACCENTS).map(([name, { label }]) => (
          <Button
            key={name}
            title={label}
            variant={name === accent ? "primary" : "secondary"}
            onPress={() => usePrefsStore.getState().set({ accent: name })}
          />
        ))}
      </Row>
      <Row>
        {SHOWN.map((name) => (
          <View key={name} style={{ alignItems: "center", gap: Spacing.one, minWidth: 88 }}>
            <View
              style={{ backgroundColor: theme[name], borderRadius: Radius.md, height: 44, width: "100%" }}
            />
            <ThemedText type="caption" secondary>
              {name}
            </ThemedText>
          </View>
        ))}
      </Row>
      <Row>
        {[theme.gradientEnd, "#FFD200"].map((color) => (
          <View
            key={color}
            style={{ backgroundColor: color, borderRadius: Radius.lg, padding: Spacing.three }}
          >
            <ThemedText style={{ color: bubbleInk(color).text }}>See you at eight</ThemedText>
            <ThemedText type="caption" style={{ color: bubbleInk(color).meta }}>
              19:42
            </ThemedText>
          </View>
        ))}
      </Row>
    </>
  );
}
