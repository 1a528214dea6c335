import { usePathname } from "expo-router";
import { Screen } from "../ui/Screen";
import { ThemedText } from "../ui/Text";
import { NotFound } from "./NotFound";

/** Stands in for a screen still to be built. Only developers see it: to others the address leads nowhere. */
export function NotHereYet() {
  const path = usePathname();
  if (!__DEV__) return <NotFound />;
  return (
    <Screen>
      <ThemedText type="heading">Not here yet</ThemedText>
      <ThemedText secondary>{path}</ThemedText>
    </Screen>
  );
}
