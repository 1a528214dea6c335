import { useIsFocused } from "expo-router/react-navigation";
import { useEffect } from "react";
import { keepToastsAbove } from "./toast";

/** For a page whose foot has what people need next: while it is in front, toasts stand above so many points. */
export function useToastsAbove(height: number) {
  const isFocused = useIsFocused();
  useEffect(() => (isFocused ? keepToastsAbove(height) : undefined), [isFocused, height]);
}
