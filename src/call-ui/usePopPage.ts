import { router, useNavigation } from "expo-router";
import { StackActions, useRoute } from "expo-router/react-navigation";
import { useCallback } from "react";

/**
 * Takes this page away, and no other: a call can end while the person already reads a chat above it. Whoever came here
 * from outside the app gets to the chats.
 */
export function usePopPage(): () => void {
  const navigation = useNavigation();
  const { key } = useRoute();
  return useCallback(() => {
    const state = navigation.getState();
    const place = state?.routes.findIndex((route) => route.key === key) ?? -1;
    if (place > 0) navigation.dispatch({ ...StackActions.pop(), source: key, target: state!.key });
    else if (place === 0) router.replace("/chats");
  }, [navigation, key]);
}
