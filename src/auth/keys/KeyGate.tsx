/*
 * Covers the app with a layer while the encryption status calls for it: a flow to create or
 * restore keys, a page to try again when offline, or a spinner during the check. The store's
 * status picks the flow, but the flow itself decides when it is over, by calling onDone. Until
 * then the layer stays, even if the status has already moved on.
 */
import { type ReactNode, useState } from "react";
import { StyleSheet, View } from "react-native";
import { useE2eeStore } from "../../crypto/e2eeStore";
import { t } from "../../foundation/i18n";
import { Button } from "../../ui/Button";
import { GateLayout } from "../../ui/GateLayout";
import { GateMark } from "../../ui/GateMark";
import { Layer } from "../../ui/layers";
import { Spinner } from "../../ui/Spinner";
import { Spacing } from "../../ui/theme";
import { useAttempt } from "../../ui/useAttempt";
import { CreateKeys } from "./CreateKeys";
import { checkKeys } from "./keyCheck";
import { RestoreKeys } from "./RestoreKeys";
import { SignOut } from "./SignOut";

interface KeyGateProps {
  /** What stays in reach below it. */
  children?: ReactNode;
}

/** Stands before the app until this phone holds the account's keys. Mounted while somebody is signed in. */
export function KeyGate({ children }: KeyGateProps) {
  const status = useE2eeStore((store) => store.status);
  const asked = status === "setup" || status === "restore" ? status : null;
  // Kept when the keys are there, for the flow's last page.
  const [begun, setBegun] = useState(asked);
  // Setting state while rendering makes React render again at once, before the children; the
  // comparison keeps that from looping. Say the status goes from "setup" to "ready": asked becomes
  // null, begun stays "setup", and CreateKeys can still show its last page until end() clears it.
  if (asked && asked !== begun) setBegun(asked);
  const flow = asked ?? begun;
  const end = () => setBegun(null);

  // With no flow, any status but these two takes the whole layer away, the children included.
  if (!flow && status !== "checking" && status !== "offline") return null;
  return (
    <Layer name="keys" label={t("Encryption")}>
      {flow === "setup" && <CreateKeys onDone={end} />}
      {flow === "restore" && <RestoreKeys onDone={end} />}
      {!flow && (status === "offline" ? <Offline /> : <Checking />)}
      {children}
    </Layer>
  );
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
  const { running, attempt } = useAttempt<"check">();
  return (
    <GateLayout
      icon="cloud-offline"
      title={t("Can't reach Tolvex")}
      subtitle={t("Your phone needs to be online for a moment to set up encryption.")}
      footer={
        <>
          <Button
            title={t("Try again")}
            size="lg"
            loading={running !== null}
            onPress={() => attempt("check", checkKeys)}
          />
          <SignOut />
        </>
      }
    />
  );
}

const styles = StyleSheet.create({
  checking: { alignItems: "center", flex: 1, gap: Spacing.three, justifyContent: "center" },
});
