import { Stack } from "expo-router";
import { t } from "../foundation/i18n";
import { HEADER_LOOK } from "./routes";

export function AuthLayout() {
  return (
    <Stack screenOptions={{ ...HEADER_LOOK, headerShown: false }}>
      <Stack.Screen name="welcome" />
      <Stack.Screen name="register" options={{ headerShown: true, title: t("Join with invite") }} />
      <Stack.Screen name="join" options={{ headerShown: true, title: t("Join with invite") }} />
      <Stack.Screen name="login" options={{ headerShown: true, title: t("Sign in") }} />
      <Stack.Screen name="server" options={{ headerShown: true, title: t("Server") }} />
    </Stack>
  );
}
