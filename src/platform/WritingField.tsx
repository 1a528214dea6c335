import { TextInput } from "react-native";
import type { WritingFieldProps } from "./contracts";

/** Where messages are written: as tall as its text. On phones every key writes. */
export function WritingField({ onKey: _, ...input }: WritingFieldProps) {
  return <TextInput multiline {...input} />;
}
