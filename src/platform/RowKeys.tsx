import { View, type ViewProps } from "react-native";
import type { RowsEntryProps } from "./contracts";

/** Phones move the focus of a keyboard by what lies next to each other. */
export function RowKeys(view: ViewProps) {
  return <View {...view} />;
}

export function RowsEntry(_: RowsEntryProps) {
  return null;
}

export const ROW_FOCUS = {};
