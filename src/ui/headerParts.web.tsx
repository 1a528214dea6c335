import { router } from "expo-router";
import { t } from "../foundation/i18n";
import { IconButton } from "./IconButton";
import { Spacing, useTheme } from "./theme";

/**
 * Browsers draw the header themselves: with a small arrow that has an English name, no margin on the right, and room for
 * one button there. A long title would lie under the others.
 */
export const HEADER_PARTS = {
  headerLeft: ({ canGoBack }: { canGoBack?: boolean }) => (canGoBack ? <BackButton /> : null),
  headerTitleContainerStyle: { flexShrink: 1, maxWidth: "100%" },
  headerRightContainerStyle: { flexBasis: "auto", paddingRight: Spacing.three },
};

function BackButton() {
  return (
    <IconButton
      icon="arrow-back"
      variant="plain"
      color={useTheme().text}
      accessibilityLabel={t("Back")}
      onPress={() => router.back()}
    />
  );
}
