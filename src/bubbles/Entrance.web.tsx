import "./entrance.css";
import { View } from "react-native";
import type { EntranceProps } from "./messageProps";

/** By a style sheet: the library for animations measures the page first, and a new message should show at once. */
export function Entrance({ kind, ...view }: EntranceProps) {
  // The browser build passes it on as data-entrance.
  const mark = { dataSet: { entrance: kind } };
  return <View {...mark} {...view} />;
}
