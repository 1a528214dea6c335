import { ActivityIndicator, type ActivityIndicatorProps } from "react-native";
import { t } from "../foundation/i18n";
import { useTheme } from "./theme";

/** Where something is still to come. Screen readers get words for it. */
export function Spinner(props: ActivityIndicatorProps) {
  return <ActivityIndicator color={useTheme().accent} accessibilityLabel={t("Loading…")} {...props} />;
}
