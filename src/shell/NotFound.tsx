import { Stack } from "expo-router";
import { t } from "../foundation/i18n";
import { Screen } from "../ui/Screen";
import { DeadEnd } from "./DeadEnd";

export function NotFound() {
  return (
    <Screen scroll header>
      <Stack.Screen options={{ headerShown: true, title: "" }} />
      <DeadEnd title={t("Nothing here")} text={t("This link does not open anything in Tolvex.")} />
    </Screen>
  );
}
