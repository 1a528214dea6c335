/*
 * Shows each button variant in a row of four: normal, large with an icon, disabled and loading.
 * Below come a button that really switches its loading state, a label too long for one line, and a
 * pressable card in the theme's colours.
 */
import { useState } from "react";
import { Button, type ButtonVariant } from "../Button";
import { PressableScale } from "../PressableScale";
import { ThemedText } from "../Text";
import { Radius, Spacing, useTheme } from "../theme";
import { Row } from "./Row";

const variants: ButtonVariant[] = ["primary", "secondary", "ghost", "danger"];

export function Buttons() {
  const theme = useTheme();
  const [isLoading, setLoading] = useState(false);
  // Stands in for real work: the button loads for 1.5 seconds, then the timer sets it back.
  const load = () => {
    setLoading(true);
    setTimeout(() => setLoading(false), 1500);
  };
  return (
    <>
      {variants.map((variant) => (
        <Row key={variant}>
          <Button title="Send" variant={variant} />
          <Button title="Send" variant={variant} icon="paper-plane" size="lg" />
          <Button title="Send" variant={variant} disabled />
          <Button title="Send" variant={variant} loading />
        </Row>
      ))}
      <Button title="Load for a moment" icon="refresh" loading={isLoading} onPress={load} />
      <Button
        title="A label that is much too long for one line of a small phone and so takes two"
        size="lg"
      />
      <PressableScale
        accessibilityRole="button"
        haptic="selection"
        style={{ backgroundColor: theme.surface, borderRadius: Radius.lg, padding: Spacing.four }}
      >
        <ThemedText>A card that can be pressed</ThemedText>
      </PressableScale>
    </>
  );
}
