import { View, type ViewProps } from "react-native";

/** Phones move the focus of a keyboard by what lies next to each other. */
export function ChoiceKeys(view: ViewProps) {
  return <View {...view} />;
}

export function choiceFocus(_isStop: boolean) {
  return {};
}
