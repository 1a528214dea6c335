import { router } from "expo-router";
import { useFocusEffect } from "expo-router/react-navigation";
import { useCallback } from "react";
import { useAuthStore } from "../auth/authStore";

/** The address without a path. The tabs already lie under it, so it gives way to them. */
export function Index() {
  const isSignedIn = useAuthStore(({ status }) => status === "signedIn");
  useFocusEffect(useCallback(() => router.dismissTo(isSignedIn ? "/chats" : "/welcome"), [isSignedIn]));
  return null;
}
