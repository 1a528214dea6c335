import { type ComponentRef, type RefObject, useEffect, useState } from "react";
import { useWindowDimensions, type View } from "react-native";
import { useOnScreen } from "../ui/useOnScreen";

const LOOK_MS = 300;
/** What comes near begins to move before it is seen. */
const MARGIN = 200;

/**
 * Whether somebody can see a part of a message that moves: the list also keeps rows above and below the screen. It
 * looks again and again, for as long as `isMoving`.
 */
export function useSeen(part: RefObject<ComponentRef<typeof View> | null>, isMoving: boolean): boolean {
  const isOnScreen = useOnScreen();
  const { height: windowHeight } = useWindowDimensions();
  const [isNear, setNear] = useState(false);
  useEffect(() => {
    if (!isOnScreen || !isMoving) return;
    const look = () => {
      const box = part.current?.getBoundingClientRect();
      if (box) setNear(box.bottom > -MARGIN && box.top < windowHeight + MARGIN);
    };
    look();
    const timer = setInterval(look, LOOK_MS);
    return () => clearInterval(timer);
  }, [part, isOnScreen, isMoving, windowHeight]);
  return isOnScreen && isNear;
}
