/*
 * Decides what stands on the screen through the run: a database problem, nothing while the splash
 * screen stays, or the app itself. RootLayout gathers the state of the database, the sign-in
 * status, the fonts and the account's engine, and bootStage turns them into one stage. App then
 * draws the navigator, with the account's Keepers and Overlays beside it as soon as there is an
 * account. The effects that start reading the account and watching for changes run whatever the
 * stage is.
 */
import { ThemeProvider, usePathname } from "expo-router";
import { setBackgroundColorAsync } from "expo-system-ui";
import { useEffect, useMemo, useState } from "react";
import { StatusBar } from "react-native";
import { useAuthStore } from "../auth/authStore";
import { databaseError } from "../db/connection";
import { setCrashScreen } from "../foundation/crashReports";
import { watchChatLock } from "../locks/chatLock";
import { GestureRoot } from "../platform/GestureRoot";
import { KeyboardProvider } from "../platform/KeyboardProvider";
import { splashScreen } from "../platform/splashScreen";
import { AskHost } from "../ui/AskHost";
import { ConfettiHost } from "../ui/Confetti";
import { Colors } from "../ui/colors";
import { useFontsReady } from "../ui/fonts";
import { BehindLayers } from "../ui/layers";
import { TopLayer } from "../ui/layout";
import { NavigationBarStyle } from "../ui/systemBars";
import { Toaster } from "../ui/Toaster";
import { useScheme } from "../ui/theme";
import { watchForUpdates } from "../updates/updates";
import { AppStack } from "./AppStack";
import { keepPrivateDataOutOfBackups } from "./backups";
import { bootStage } from "./boot";
import { useEarlyTaps } from "./chatsFirst";
import { DatabaseProblem } from "./DatabaseProblem";
import { DesktopFrame } from "./DesktopFrame";
import { navigationTheme } from "./navigationTheme";
import { useDatabaseFailures } from "./useDatabaseFailures";
import { type SignedInApp, useSignedInApp } from "./useSignedInApp";

/** Stays mounted for the whole run of the app. */
export function RootLayout() {
  const [problem, setProblem] = useState(databaseError);
  const auth = useAuthStore((store) => store.status);
  const areFontsReady = useFontsReady();
  const path = usePathname();
  const { background } = Colors[useScheme()];

  useEffect(() => setCrashScreen(path), [path]);
  useEffect(() => {
    void useAuthStore.getState().hydrate();
    keepPrivateDataOutOfBackups();
  }, []);
  // Handed over as the effect itself, so what it returns is what React calls as the cleanup.
  useEffect(watchForUpdates, []);
  useEffect(watchChatLock, []);
  useEffect(() => {
    setBackgroundColorAsync(background).catch(() => {}); // only seen while screens move
  }, [background]);

  // This hook and the next stand above the early return because React needs the same hooks on each
  // render; the flag tells them whether the database is open.
  useDatabaseFailures(!problem);
  const { account, isReadable } = useSignedInApp(!problem);
  // isReadable alone is enough, so the stage can be "ready" with account still null. App then
  // passes true to useEarlyTaps.
  const hasEngineStarted = account !== null || isReadable;
  const stage = bootStage({ isDatabaseOpen: !problem, auth, areFontsReady, hasEngineStarted });
  // "databaseProblem" hides the splash screen as well, else DatabaseProblem would stay covered by
  // it.
  useEffect(() => {
    if (stage !== "waiting") splashScreen.hide();
  }, [stage]);

  if (problem) return <DatabaseProblem problem={problem} onTried={setProblem} />;
  const isSignedIn = auth === "signedIn";
  // Tied to the status, so Keepers and Overlays leave in the same render as the sign-in, even if
  // useSignedInApp still holds an account.
  return stage === "ready" ? <App isSignedIn={isSignedIn} account={isSignedIn ? account : null} /> : null;
}

interface AppProps {
  isSignedIn: boolean;
  account: SignedInApp | null;
}

function App({ isSignedIn, account }: AppProps) {
  useEarlyTaps(isSignedIn && !account);
  const scheme = useScheme();
  // The same object until the scheme changes, so other renders of App do not make everything that
  // reads the theme render again.
  const theme = useMemo(() => navigationTheme(scheme, Colors[scheme]), [scheme]);
  return (
    <GestureRoot>
      <KeyboardProvider>
        <ThemeProvider value={theme}>
          <BehindLayers>
            <DesktopFrame signedIn={isSignedIn}>
              <AppStack />
            </DesktopFrame>
          </BehindLayers>
          {account && <account.Keepers />}
          <ConfettiHost />
          <TopLayer>
            {account && <account.Overlays />}
            <Toaster />
          </TopLayer>
          <AskHost />
          <StatusBar barStyle={scheme === "dark" ? "light-content" : "dark-content"} />
          <NavigationBarStyle style={scheme === "dark" ? "light" : "dark"} />
        </ThemeProvider>
      </KeyboardProvider>
    </GestureRoot>
  );
}
