import { useNavigation } from "expo-router";
import { useCallback, useEffect, useRef } from "react";

/**
 * Whether the page that asks is still the one in front. Ask after every wait, before leading anywhere: by then the
 * person may be writing in another chat.
 */
export function useInFront(): () => boolean {
  const navigation = useNavigation();
  const isMounted = useRef(false);
  useEffect(() => {
    isMounted.current = true;
    return () => {
      isMounted.current = false;
    };
  }, []);
  return useCallback(() => isMounted.current && navigation.isFocused(), [navigation]);
}
