/*
 * Shows a sample line for each key of `TypeScale`, so a new type appears without a change here.
 */
import { type TextType, ThemedText, TypeScale } from "../Text";

/**
 * `Object.keys` answers plain strings, hence the cast.
 */
const types = Object.keys(TypeScale) as TextType[];

export function Texts() {
  return (
    <>
      {types.map((type) => (
        <ThemedText key={type} type={type}>
          {type}: Wörter, ¿qué tal?
        </ThemedText>
      ))}
      <ThemedText secondary>secondary</ThemedText>
      <ThemedText tertiary>tertiary</ThemedText>
    </>
  );
}
