/*
 * Puts the groups from `groups` on one scrolling screen, each under its title, or only the one
 * that the address asks for.
 */
import { useLocalSearchParams } from "expo-router";
import { View } from "react-native";
import { Screen } from "../Screen";
import { ThemedText } from "../Text";
import { Spacing } from "../theme";
import { groups } from "./groups";

/** For developers: every control in every state. `?group=Buttons` shows one group alone. */
export default function Gallery() {
  // Has to match a title exactly, capitals included. Missing or empty shows all groups; an unknown
  // one leaves the screen empty.
  const { group: wanted } = useLocalSearchParams<{ group?: string }>();
  return (
    <Screen scroll>
      {!wanted && <ThemedText type="display">Gallery</ThemedText>}
      {groups
        .filter(({ title }) => !wanted || title === wanted)
        .map(({ title, Group }) => (
          <View key={title} style={{ gap: Spacing.three, paddingVertical: Spacing.three }}>
            <ThemedText type="heading">{title}</ThemedText>
            <Group />
          </View>
        ))}
    </Screen>
  );
}
