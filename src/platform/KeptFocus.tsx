import { View, type ViewProps } from "react-native";

/** Its buttons leave the focus, and with it the keyboard, with the field that has it. So all do on phones. */
export function KeptFocus(view: ViewProps) {
  return <View {...view} />;
}
