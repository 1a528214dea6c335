import "./voteBar.css";
import { StyleSheet, View } from "react-native";
import type { VoteBarProps } from "./optionProps";

// The browser build passes it on as data-vote-bar.
const MARK = { dataSet: { voteBar: "" } };

/** Moves when votes come in. It stands there at once when it is scrolled into sight, with up to nine others. */
export function VoteBar({ share, color }: VoteBarProps) {
  const place = { transform: [{ translateX: `${Math.round(100 * share) - 100}%` }] } as const;
  return <View {...MARK} style={[styles.bar, { backgroundColor: color }, place]} />;
}

const styles = StyleSheet.create({ bar: { ...StyleSheet.absoluteFill, pointerEvents: "none" } });
