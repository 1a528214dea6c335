/*
 * Composes the welcome page from a sky, a hero and the actions, with a panel for linking a phone
 * beside them on a computer. One isMoving value drives both the stars and the hero, so they stop
 * together when the page is off screen or the person prefers less motion. useWaysBack reads the
 * server's address and the other accounts on each focus and passes them down to the actions.
 */
import { LinearGradient } from "expo-linear-gradient";
import { useFocusEffect } from "expo-router/react-navigation";
import { lazy, Suspense, useCallback, useState } from "react";
import { ScrollView, StyleSheet, View } from "react-native";
import Animated, { FadeIn } from "react-native-reanimated";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { apiUrl } from "../../foundation/serverAddress";
import { LightSystemBars } from "../../ui/systemBars";
import { Brand, Radius, Spacing } from "../../ui/theme";
import { useDesktop } from "../../ui/useDesktop";
import { useOnScreen } from "../../ui/useOnScreen";
import { useReduceMotion } from "../../ui/useReduceMotion";
import { type PhoneAccount, phoneAccounts } from "../accounts/phoneAccounts";
import { StarField } from "./StarField";
import { WelcomeActions } from "./WelcomeActions";
import { WelcomeHero } from "./WelcomeHero";

// Only computers need it, and it brings the whole of encryption along.
const ComputerLinkPanel = lazy(() => import("./ComputerLinkPanel"));

/** What a stranger sees first, and whoever has signed out or adds an account. */
export function WelcomeScreen() {
  const insets = useSafeAreaInsets();
  const isComputer = useDesktop();
  const isOnScreen = useOnScreen();
  // The hook comes first on purpose: behind the && it would be skipped whenever the page is off
  // screen, and React doesn't allow that.
  const isMoving = !useReduceMotion() && isOnScreen;
  const { server, others } = useWaysBack();
  return (
    <LinearGradient colors={SKY} style={styles.fill}>
      <LightSystemBars />
      <StarField isMoving={isMoving} />
      <ScrollView
        showsVerticalScrollIndicator={false}
        contentContainerStyle={[
          styles.page,
          { paddingTop: insets.top + Spacing.three, paddingBottom: insets.bottom + Spacing.three },
        ]}
      >
        <View style={styles.columns}>
          <View style={styles.column}>
            <WelcomeHero isMoving={isMoving} />
            <WelcomeActions server={server} others={others} />
          </View>
          {isComputer && (
            <Animated.View entering={FadeIn.delay(500).duration(500)} style={styles.link}>
              <Suspense>
                <ComputerLinkPanel />
              </Suspense>
            </Animated.View>
          )}
        </View>
      </ScrollView>
    </LinearGradient>
  );
}

/** Read again at each return: the pages behind this one change the server, and accounts come and go. */
function useWaysBack() {
  const [server, setServer] = useState(apiUrl);
  const [others, setOthers] = useState<PhoneAccount[]>([]);
  // useCallback keeps the effect the same between renders. A new function each time would run it
  // again after every render, and the fresh array it stores would cause the next one.
  useFocusEffect(
    useCallback(() => {
      // The accounts may arrive after the page has lost focus. The cleanup lowers this flag, and
      // the late answer is dropped.
      let isFocused = true;
      setServer(apiUrl());
      // Leaves out the account in use and any without a profile, whose button would have no
      // username to show.
      phoneAccounts().then(
        (accounts) => isFocused && setOthers(accounts.filter(({ active, me }) => !active && me)),
        () => {}, // signing in still works
      );
      return () => {
        isFocused = false;
      };
    }, []),
  );
  return { server, others };
}

/**
 * The const assertion keeps this a tuple of three colours, because the gradient's type asks for at
 * least two.
 */
const SKY = [Brand.night, "#121433", "#231A52"] as const;

/**
 * The page grows to fill a tall window, which lets the columns centre in it, and scrolls once its
 * content is taller.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  page: { flexGrow: 1, paddingHorizontal: Spacing.four },
  columns: { alignItems: "center", flexDirection: "row", flexGrow: 1, gap: 80, justifyContent: "center" },
  column: { alignSelf: "stretch", flex: 1, gap: Spacing.four, maxWidth: 440 },
  link: {
    backgroundColor: "rgba(31,28,66,0.92)",
    borderColor: "rgba(255,255,255,0.12)",
    borderRadius: Radius.xl,
    borderWidth: StyleSheet.hairlineWidth,
    maxWidth: 400,
    padding: Spacing.five,
  },
});
