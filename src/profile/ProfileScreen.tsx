import { useLocalSearchParams } from "expo-router";
import { useIsFocused } from "expo-router/react-navigation";
import { StatusBar, StyleSheet, View } from "react-native";
import Animated from "react-native-reanimated";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { useAuthStore } from "../auth/authStore";
import type { User } from "../db/peopleQueries";
import { useUsersById } from "../db/useUsersById";
import { t } from "../foundation/i18n";
import { Button } from "../ui/Button";
import { EmptyState } from "../ui/EmptyState";
import { NavigationBarScrim } from "../ui/NavigationBarScrim";
import { Screen } from "../ui/Screen";
import { ThemedView } from "../ui/Text";
import { Spacing, useScheme } from "../ui/theme";
import { useLeavePage } from "../ui/useLeavePage";
import { ProfileCover } from "./ProfileCover";
import { ProfileDetails } from "./ProfileDetails";
import { ProfileHead } from "./ProfileHead";
import { ProfileTopBar } from "./ProfileTopBar";
import { useCoverScroll } from "./useCoverScroll";
import { WhatWeShare } from "./WhatWeShare";

/** Who somebody is, and what one shares with them. One's own page is the same without the latter. */
export function ProfileScreen() {
  const { id } = useLocalSearchParams<{ id: string }>();
  const usersById = useUsersById();
  const person = usersById.get(id);
  return person ? <Profile key={id} person={person} usersById={usersById} /> : <Stranger />;
}

interface ProfileProps {
  person: User;
  usersById: ReadonlyMap<string, User>;
}

function Profile({ person, usersById }: ProfileProps) {
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const { bottom } = useSafeAreaInsets();
  const isMe = person.id === meId;
  const scroll = useCoverScroll();
  return (
    <ThemedView style={styles.page}>
      <CoverStatusBar isPast={scroll.pastCover} />
      <Animated.ScrollView
        onScroll={scroll.onScroll}
        scrollEventThrottle={16}
        contentContainerStyle={{ paddingBottom: Spacing.five + bottom }}
      >
        <ProfileCover person={person} height={scroll.coverHeight} />
        <View style={styles.column}>
          <ProfileHead person={person} meId={meId} usersById={usersById} />
          <ProfileDetails person={person} isMe={isMe} />
          {!isMe && <WhatWeShare person={person} meId={meId} usersById={usersById} />}
        </View>
      </Animated.ScrollView>
      <ProfileTopBar name={person.displayName} isMe={isMe} scroll={scroll} />
      <NavigationBarScrim />
    </ThemedView>
  );
}

/** Light signs over the cover. The page stays mounted under the next one, which may be light. */
function CoverStatusBar({ isPast }: { isPast: boolean }) {
  const scheme = useScheme();
  if (!useIsFocused()) return null;
  return <StatusBar barStyle={isPast && scheme === "light" ? "dark-content" : "light-content"} />;
}

function Stranger() {
  const leave = useLeavePage();
  return (
    <Screen>
      <View style={styles.stranger}>
        <EmptyState
          icon="person-outline"
          title={t("This person is not in your circle.")}
          action={<Button variant="secondary" title={t("Back")} onPress={leave} />}
        />
      </View>
    </Screen>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  column: {
    alignSelf: "center",
    gap: Spacing.four,
    maxWidth: 640,
    paddingHorizontal: Spacing.four,
    width: "100%",
  },
  stranger: { flex: 1, justifyContent: "center" },
});
