import { router, Stack } from "expo-router";
import { t } from "../foundation/i18n";
import { Button } from "../ui/Button";
import { EmptyState } from "../ui/EmptyState";
import { Screen } from "../ui/Screen";

export function NotFound() {
  return (
    <Screen header>
      <Stack.Screen options={{ headerShown: true, title: "" }} />
      <EmptyState
        icon="compass-outline"
        title={t("Nothing here")}
        text={t("This link does not open anything in Tolvex.")}
        action={<Button title={t("Go to chats")} onPress={() => router.replace("/")} />}
      />
    </Screen>
  );
}
