import { useEffect, useRef, useState } from "react";
import { StyleSheet, View } from "react-native";
import { useE2eeStore } from "../../crypto/e2eeStore";
import { t } from "../../foundation/i18n";
import { useConnectionStore } from "../../sync/connectionStore";
import { Button } from "../../ui/Button";
import { GateLayout } from "../../ui/GateLayout";
import { GateMark } from "../../ui/GateMark";
import { Spinner } from "../../ui/Spinner";
import { Spacing } from "../../ui/theme";
import { Wall } from "../../ui/Wall";
import { SignOut } from "../accounts/SignOut";
import { CreateKeys } from "./CreateKeys";
import { checkKeys } from "./keyCheck";
import { RestoreKeys } from "./RestoreKeys";

/** Calls come above it. */
const LEVEL = 85;
/** Between checks that the app starts by itself: a service whose keys are out of order may still hold the line. */
const RECHECK_PAUSE_MS = 5000;

/** Stands before the app until this phone holds the account's keys. Mounted while somebody is signed in. */
export function KeyGate() {
  const status = useE2eeStore((store) => store.status);
  const asked = status === "setup" || status === "restore" ? status : null;
  // Kept when the keys are there, for the flow's last page.
  const [begun, setBegun] = useState(asked);
  if (asked && asked !== begun) setBegun(asked);
  const flow = asked ?? begun;
  const end = () => setBegun(null);
  useCheckWhenConnected();

  if (!flow && status !== "checking" && status !== "offline") return null;
  return (
    <Wall level={LEVEL} label={t("Encryption")}>
      {flow === "setup" && <CreateKeys onDone={end} />}
      {flow === "restore" && <RestoreKeys onDone={end} />}
      {!flow && (status === "offline" ? <Offline /> : <Checking />)}
    </Wall>
  );
}

function useCheckWhenConnected() {
  const isOffline = useE2eeStore((store) => store.status === "offline");
  const isConnected = useConnectionStore((store) => store.state === "synced");
  const lastCheckAt = useRef(Number.NEGATIVE_INFINITY);
  useEffect(() => {
    if (!isOffline || !isConnected) return;
    const pause = Math.max(0, lastCheckAt.current + RECHECK_PAUSE_MS - Date.now());
    const timer = setTimeout(() => {
      lastCheckAt.current = Date.now();
      checkAgain();
    }, pause);
    return () => clearTimeout(timer);
  }, [isOffline, isConnected]);
}

function checkAgain() {
  return checkKeys().catch(() => {}); // the offline page stays, with its button
}

function Checking() {
  return (
    <View style={styles.checking}>
      <GateMark icon="lock-closed" />
      <Spinner />
    </View>
  );
}

function Offline() {
  const [isChecking, setChecking] = useState(false);
  const tryAgain = async () => {
    setChecking(true);
    await checkAgain();
    setChecking(false);
  };
  return (
    <GateLayout
      icon="cloud-offline"
      title={t("Can't reach Tolvex")}
      subtitle={t("Your phone needs to be online for a moment to set up encryption.")}
      footer={
        <>
          <Button title={t("Try again")} size="lg" loading={isChecking} onPress={tryAgain} />
          <SignOut />
        </>
      }
    />
  );
}

const styles = StyleSheet.create({
  checking: { alignItems: "center", flex: 1, gap: Spacing.three, justifyContent: "center" },
});
