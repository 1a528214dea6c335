import type { SwitchProps } from "react-native";
import { Switch } from "../../platform/Switch";
import { useTheme } from "../theme";

/** The system's switch in the colours of the app. */
export function Toggle(props: SwitchProps) {
  const theme = useTheme();
  return (
    <Switch
      trackColor={{ true: theme.accent, false: theme.surfaceRaised }}
      ios_backgroundColor={theme.surfaceRaised}
      thumbColor={props.value ? "#FFFFFF" : theme.textTertiary}
      {...props}
    />
  );
}
