import { Stack } from "expo-router";
import { useAuthStore } from "../auth/authStore";
import { useLanguageStore } from "../foundation/language";
import { Colors } from "../ui/colors";
import { useScheme } from "../ui/theme";
import { HEADER_LOOK, routeOptions, SIGNED_IN_ROUTES } from "./routes";
import { ShownWhileFocused } from "./ShownWhileFocused";

/** Every screen of the app. Signing in and out needs no navigation: what is not allowed gives way. */
export function AppStack() {
  const status = useAuthStore((auth) => auth.status);
  const { background } = Colors[useScheme()];
  // Another language builds all screens anew, so that every text is read again.
  const epoch = useLanguageStore((language) => language.epoch);
  return (
    <Stack
      key={epoch}
      screenLayout={ShownWhileFocused}
      screenOptions={{
        ...HEADER_LOOK,
        animation: "slide_from_right",
        contentStyle: { backgroundColor: background },
        headerShown: false,
      }}
    >
      <Stack.Protected guard={status === "signedIn"} redirectTo="(auth)">
        {SIGNED_IN_ROUTES.map((route) => (
          <Stack.Screen key={route.name} name={route.name} options={routeOptions(route)} />
        ))}
      </Stack.Protected>
      <Stack.Protected guard={status === "signedOut"} redirectTo="(tabs)">
        <Stack.Screen name="(auth)" />
      </Stack.Protected>
      {/* Every start on a phone passes this empty page: it must not be seen to leave. */}
      <Stack.Screen name="index" options={{ animation: "none" }} />
    </Stack>
  );
}
