import { router, useFocusEffect } from "expo-router";
import { useAuthStore } from "../auth/authStore";

/** The address without a path. The tabs already lie under it, so it gives way to them. */
export function Index() {
  const isSignedIn = useAuthStore(({ status }) => status === "signedIn");
  useFocusEffect(() => router.dismissTo(isSignedIn ? "/chats" : "/welcome"));
  return null;
}
