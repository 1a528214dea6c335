/*
 * Offers each way on from the welcome page: register, sign in, change the server, return to
 * another account, or retry a sign-in that couldn't be read. The first three only navigate. A
 * return goes through useWayBack, which remembers the chosen slot until the switch fails, and a
 * retry calls the store's hydrate again. The list of accounts and the address come from the parent
 * as props.
 */
import { router } from "expo-router";
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import Animated, { FadeInUp } from "react-native-reanimated";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { Button } from "../../ui/Button";
import { PressableScale } from "../../ui/PressableScale";
import { ThemedText } from "../../ui/Text";
import { Brand, Radius, Spacing, useTheme } from "../../ui/theme";
import { toast } from "../../ui/toast";
import { useAttempt } from "../../ui/useAttempt";
import { useDesktop } from "../../ui/useDesktop";
import type { PhoneAccount } from "../accounts/phoneAccounts";
import { switchAccount } from "../accounts/switchAccount";
import { useAuthStore } from "../authStore";

interface WelcomeActionsProps {
  /** The address in use. */
  server: string;
  /** Signed in on this phone besides the one in use. */
  others: PhoneAccount[];
}

export function WelcomeActions({ server, others }: WelcomeActionsProps) {
  // A computer has its phone's code beside it, which is a way to sign in too.
  const signInLabel = useDesktop() ? t("Sign in with your password") : t("Sign in");
  // One slot serves all the account buttons: the chosen one spins, and every one of them is
  // disabled while it is set, so two switches can't overlap.
  const { chosen, goBackTo } = useWayBack();
  // The entrances are 80 ms apart, at 420, 500 and 580, so the rows appear from top to bottom.
  return (
    <View style={styles.actions}>
      <UnreadableSignIn />
      <Animated.View entering={FadeInUp.delay(420).duration(460)}>
        <Button
          title={t("I have an invite code")}
          size="lg"
          icon="key-outline"
          onPress={() => router.navigate("/register")}
        />
      </Animated.View>
      <Animated.View entering={FadeInUp.delay(500).duration(460)}>
        <Button
          title={signInLabel}
          variant="secondary"
          size="lg"
          labelColor="#FFFFFF"
          style={styles.translucent}
          onPress={() => router.navigate("/login")}
        />
      </Animated.View>
      <Animated.View entering={FadeInUp.delay(580).duration(460)} style={styles.server}>
        <ServerLine address={server} />
      </Animated.View>
      {others.map(({ slot, me }) => (
        <Button
          key={slot}
          title={t("Back to @{username}", { username: me?.username ?? "" })}
          variant="ghost"
          icon="arrow-back"
          labelColor="#FFFFFF"
          loading={chosen === slot}
          disabled={chosen !== null}
          onPress={() => goBackTo(slot)}
        />
      ))}
    </View>
  );
}

/**
 * Shows the address without its http or https scheme, in whatever letter case that was typed. A
 * long address shrinks to one line, so that the link beside it keeps its room.
 */
function ServerLine({ address }: { address: string }) {
  const theme = useTheme("dark");
  return (
    <View style={[styles.pill, styles.translucent]}>
      <ThemedText type="small" numberOfLines={1} style={[styles.address, { color: theme.textSecondary }]}>
        {address.replace(/^https?:\/\//i, "")}
      </ThemedText>
      <PressableScale accessibilityRole="link" hitSlop={13} onPress={() => router.navigate("/server")}>
        <ThemedText type="small" style={styles.change}>
          {t("Change")}
        </ThemedText>
      </PressableScale>
    </View>
  );
}

/** The phone's key store now and then refuses a read. Whoever is signed in all the same needs no password for that. */
function UnreadableSignIn() {
  // Subscribes to this one flag, so the notice comes and goes with it while the rest of the store
  // can change unnoticed.
  const isUnreadable = useAuthStore((auth) => auth.keepsData);
  const { running, attempt } = useAttempt<"read">();
  // Stays below both hooks, because React needs them called in the same order on every render.
  if (!isUnreadable) return null;
  return (
    <>
      <ThemedText style={styles.problem}>{t("Something went wrong. Try again.")}</ThemedText>
      <Button
        title={t("Try again")}
        size="lg"
        icon="refresh"
        loading={running !== null}
        onPress={() => attempt("read", useAuthStore.getState().hydrate)}
      />
    </>
  );
}

/** Ends in a restart of the app, unless it fails. */
function useWayBack() {
  const [chosen, setChosen] = useState<string | null>(null);
  const goBackTo = (slot: string) => {
    // Set before the switch begins, so that the buttons lock at the first tap.
    setChosen(slot);
    // Only failure is handled: it frees the buttons and says why. After a success the chosen
    // button keeps spinning until the restart takes the page away.
    switchAccount(slot).catch((error) => {
      setChosen(null);
      toast(errorMessage(error), "error");
    });
  };
  return { chosen, goBackTo };
}

const styles = StyleSheet.create({
  problem: { color: "#FFFFFF", textAlign: "center" },
  actions: { gap: Spacing.two + Spacing.one },
  // Only just: a star that shines through would read as a full stop.
  translucent: { backgroundColor: "rgba(54,49,92,0.9)" },
  server: { alignItems: "center", marginTop: Spacing.one },
  pill: {
    alignItems: "center",
    borderRadius: Radius.pill,
    flexDirection: "row",
    gap: Spacing.two,
    maxWidth: "100%",
    paddingHorizontal: Spacing.three,
    paddingVertical: Spacing.two,
  },
  address: { flexShrink: 1 },
  change: { color: Brand.cyan, fontWeight: "600" },
});
