import { router } from "expo-router";
import { t } from "../foundation/i18n";
import { IconButton } from "./IconButton";
import { Spacing, useTheme } from "./theme";

/** Browsers draw the header themselves: with a small arrow that has an English name, and no margin on the right. */
export const HEADER_PARTS = {
  headerLeft: ({ canGoBack }: { canGoBack?: boolean }) => (canGoBack ? <BackButton /> : null),
  headerRightContainerStyle: { paddingRight: Spacing.three },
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
