import { useState } from "react";
import {
  type SharedValue,
  useAnimatedReaction,
  useAnimatedScrollHandler,
  useSharedValue,
} from "react-native-reanimated";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { scheduleOnRN } from "react-native-worklets";
import { useDesktop } from "../ui/useDesktop";

export const BAR_HEIGHT = 56;

export interface CoverScroll {
  coverHeight: number;
  onScroll: ReturnType<typeof useAnimatedScrollHandler>;
  offset: SharedValue<number>;
  /** Where the cover has gone under the bar. */
  threshold: number;
  pastCover: boolean;
}

/** How far the page is scrolled. Only the moment when the cover comes or goes reaches the script. */
export function useCoverScroll(): CoverScroll {
  const { top } = useSafeAreaInsets();
  const coverHeight = useDesktop() ? 300 : 210;
  const threshold = coverHeight - top - BAR_HEIGHT;
  const offset = useSharedValue(0);
  const [pastCover, setPastCover] = useState(false);
  const onScroll = useAnimatedScrollHandler(({ contentOffset }) => {
    offset.value = contentOffset.y;
  });
  useAnimatedReaction(
    () => offset.value > threshold,
    (isPast, wasPast) => {
      if (isPast !== (wasPast ?? false)) scheduleOnRN(setPastCover, isPast);
    },
  );
  return { coverHeight, onScroll, offset, threshold, pastCover };
}
