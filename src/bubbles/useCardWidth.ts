import { useWindowDimensions } from "react-native";

/** How wide a card in a bubble is at least. On a very narrow screen, a bubble has less room than that. */
export function useCardWidth(): number {
  return Math.min(230, 0.64 * useWindowDimensions().width);
}
