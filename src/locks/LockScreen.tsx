/*
 * Draws the cover that hides the app, entirely from the lock store: `covered` decides whether
 * anything is drawn, `locked` whether the unlock form and the children come with it. `AppLock`
 * also starts the watching that fills the store, while `LockScreen` only reads it. A press on the
 * button asks the phone for its owner, and a positive answer changes the store, which takes the
 * form and the cover away.
 */
import type { ReactNode } from "react";
import { StyleSheet, Text, useWindowDimensions, View } from "react-native";
import { FadeIn, FadeOut } from "react-native-reanimated";
import { t } from "../foundation/i18n";
import { appState } from "../platform/appState";
import { GradientMark } from "../ui/GradientMark";
import { Icon } from "../ui/Icon";
import { Layer } from "../ui/layers";
import { PressableScale } from "../ui/PressableScale";
import { ThemedText } from "../ui/Text";
import { Fonts, Radius, Spacing, useTheme } from "../ui/theme";
import { unlockWithDevice, useAppLock } from "./appLock";
import { useLockStore } from "./lockStore";

/** Lower than this, as on a phone that lies, everything stands side by side. */
const SHORT_WINDOW = 480;

interface LockScreenProps {
  /** What stays in reach while the app is locked. */
  children?: ReactNode;
}

/** Mounted while somebody is signed in. */
export function AppLock(props: LockScreenProps) {
  // Starts in a layout effect, so the lock is set before the first paint. Unmounting stops the
  // watching and unlocks the store.
  useAppLock();
  return <LockScreen {...props} />;
}

export function LockScreen({ children }: LockScreenProps) {
  const isLocked = useLockStore((store) => store.locked);
  // Covered without being locked is the state while the person looks at the recent apps: only the
  // mark is drawn, with no form and no children.
  const isCovered = useLockStore((store) => store.covered);
  const isShort = useWindowDimensions().height < SHORT_WINDOW;
  // Must stay below the hooks above, which have to run on every render.
  if (!isCovered) return null;

  // Animations rest while the app is away, so that a cover fading in would stay unseen.
  const entering = appState.current() === "active" ? FadeIn.duration(120) : undefined;
  return (
    <Layer
      name="lock"
      label={isLocked ? t("Tolvex is locked") : "Tolvex"}
      entering={entering}
      exiting={FadeOut.duration(160)}
      style={[styles.screen, isShort && styles.lying]}
    >
      <GradientMark icon={isLocked ? "lock-closed" : "chatbubble"} />
      {isLocked && <UnlockForm />}
      {isLocked && children}
    </Layer>
  );
}

function UnlockForm() {
  const theme = useTheme();
  // True during any question to the phone's owner, not just one from this button. A second
  // question meanwhile is answered with false and brings no prompt, so the button is disabled
  // until the first is over.
  const isAsking = useLockStore((store) => store.authenticating);
  return (
    <View style={styles.form}>
      <ThemedText type="heading" accessibilityRole="header" style={styles.centered}>
        {t("Tolvex is locked")}
      </ThemedText>
      <ThemedText secondary style={styles.centered}>
        {isAsking ? t("Unlocking…") : t("Use Face ID, your fingerprint or your passcode.")}
      </ThemedText>
      <PressableScale
        accessibilityRole="button"
        accessibilityLabel={t("Unlock")}
        accessibilityState={{ disabled: isAsking }}
        disabled={isAsking}
        scaleTo={0.96}
        onPress={() => void unlockWithDevice()}
        style={[styles.button, { backgroundColor: theme.accent }]}
      >
        <Icon name="finger-print" size={20} color={theme.onAccent} />
        <Text style={[styles.label, { color: theme.onAccent }]}>{t("Unlock")}</Text>
      </PressableScale>
    </View>
  );
}

/**
 * In the row used for short windows, `flexShrink` lets the form's text wrap beside the mark
 * instead of running out of the window.
 */
const styles = StyleSheet.create({
  screen: {
    alignItems: "center",
    gap: Spacing.four,
    justifyContent: "center",
    padding: Spacing.four,
  },
  lying: { flexDirection: "row" },
  form: { alignItems: "center", flexShrink: 1, gap: Spacing.two },
  centered: { textAlign: "center" },
  button: {
    alignItems: "center",
    borderRadius: Radius.pill,
    flexDirection: "row",
    gap: Spacing.two,
    justifyContent: "center",
    marginTop: Spacing.three,
    minHeight: 48,
    paddingHorizontal: Spacing.four,
  },
  label: { fontFamily: Fonts.semibold, fontSize: 16 },
});
