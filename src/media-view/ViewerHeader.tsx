/*
 * Sets up the header of a full-screen viewer from inside its page, and draws nothing in the page
 * itself. The same leave function serves the arrow and the hook for going back, so that both take
 * the person out the same way.
 */
import { Stack } from "expo-router";
import { type ReactElement, useMemo } from "react";
import { t } from "../foundation/i18n";
import { IconButton } from "../ui/IconButton";
import { LightSystemBars } from "../ui/systemBars";
import { useBack } from "../ui/useBack";
import { useLeavePage } from "../ui/useLeavePage";

/** Viewers are black with white controls, whatever the phone's scheme. */
export const WHITE = "#FFFFFF";
export const BLACK = "#000000";

interface ViewerHeaderProps {
  title: string;
  /** The navigator draws the header anew with each new one. */
  right?: ReactElement;
}

export function ViewerHeader({ title, right }: ViewerHeaderProps) {
  const leave = useLeavePage();
  useBack(leave);
  // Kept between renders, because a new object would have the header drawn anew. A caller must
  // keep `right` just as steady.
  const options = useMemo(
    () => ({
      title,
      headerStyle: { backgroundColor: BLACK },
      headerTintColor: WHITE,
      headerLeft: () => (
        <IconButton
          icon="arrow-back"
          variant="plain"
          color={WHITE}
          accessibilityLabel={t("Close")}
          onPress={leave}
        />
      ),
      headerRight: () => right,
    }),
    [title, right, leave],
  );
  return (
    <>
      <Stack.Screen options={options} />
      <LightSystemBars />
    </>
  );
}
