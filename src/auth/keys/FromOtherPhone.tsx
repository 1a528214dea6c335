/*
 * Shows a QR code made of this device's id and a new public key, and meanwhile waits through
 * awaitHandoff for keys sealed to that pair. What the wait reports moves the page: an arrived
 * hand-off names its sender, which changes the status line and disables the way back, and a
 * failure clears the sender and shows a message while the polling goes on. A finished restore
 * leaves the page through onRestored.
 */
import { useEffect, useEffectEvent, useState } from "react";
import { StyleSheet, View } from "react-native";
import { agreementKeyPair } from "../../crypto/primitives";
import { t } from "../../foundation/i18n";
import { Button } from "../../ui/Button";
import { GateError, GateLayout, GateTip } from "../../ui/GateLayout";
import { SecurityQr } from "../../ui/SecurityQr";
import { Spinner } from "../../ui/Spinner";
import { ThemedText } from "../../ui/Text";
import { Spacing } from "../../ui/theme";
import { useAuthStore } from "../authStore";
import { awaitHandoff } from "./awaitHandoff";
import { handoffCodeText } from "./handoffCodes";
import { KeySetupError } from "./KeySetupError";
import { restoreMessage } from "./restoreMessage";

interface FromOtherPhoneProps {
  onRestored: () => void;
  onBack: () => void;
}

/** Shows a code; the phone that has the keys scans it and sends them. */
export function FromOtherPhone({ onRestored, onBack }: FromOtherPhoneProps) {
  const deviceId = useAuthStore((auth) => auth.deviceId);
  // Made once per mount: React keeps the first result. The code on screen and the pair that opens
  // the box must belong together, and a new pair on each render would change the code while it is
  // being scanned. Coming back to this page makes a new pair, so a box sealed for the earlier code
  // no longer opens.
  const [keyPair] = useState(agreementKeyPair);
  // Set from the arrival of keys until their restore fails; null means still waiting.
  const [sender, setSender] = useState<string | null>(null);
  const [failure, setFailure] = useState<string | null>(null);

  const onReceived = useEffectEvent((name: string) => {
    setSender(name);
    setFailure(null);
  });
  const onFailed = useEffectEvent((error: unknown) => {
    setSender(null);
    setFailure(handoffMessage(error));
  });
  // Effect events see the newest props without being dependencies, so a parent that passes a new
  // callback on each render doesn't restart the polling.
  const onDone = useEffectEvent(onRestored);
  useEffect(() => {
    if (!deviceId) return;
    // The returned stop function is the effect's cleanup, so polling ends on unmount or when the
    // device id changes.
    return awaitHandoff(deviceId, keyPair, {
      onReceived: (name) => onReceived(name),
      onFailed: (error) => onFailed(error),
      onRestored: () => onDone(),
    });
  }, [deviceId, keyPair]);

  return (
    <GateLayout
      icon="phone-portrait"
      title={t("Unlock from your other phone")}
      subtitle={t(
        "On the phone that has your chats, open Settings, then Devices, and tap Set up a new phone. Then scan this code with it.",
      )}
      footer={
        <Button
          title={t("Enter the recovery phrase instead")}
          variant="ghost"
          disabled={sender !== null}
          onPress={onBack}
        />
      }
    >
      {deviceId && (
        <SecurityQr
          value={handoffCodeText({ deviceId, publicKey: keyPair.publicKey })}
          label={t("Code for your other phone to scan")}
        />
      )}
      <View accessibilityLiveRegion="polite" style={styles.waiting}>
        <Spinner />
        <ThemedText secondary style={styles.status}>
          {sender === null
            ? t("Waiting for your other phone…")
            : t("Unlocking your chats from {from}…", { from: sender })}
        </ThemedText>
      </View>
      {failure && <GateError text={failure} />}
      <GateTip
        icon="shield-checkmark-outline"
        text={t("Your keys go from that phone to this one sealed: Tolvex's servers can't open them.")}
      />
    </GateLayout>
  );
}

/** Here nobody typed a phrase that could be wrong. */
function handoffMessage(error: unknown): string {
  return error instanceof KeySetupError && error.code === "wrong-phrase"
    ? t("Your other phone has older keys of this account. Use your recovery phrase instead.")
    : restoreMessage(error);
}

const styles = StyleSheet.create({
  waiting: { alignItems: "center", flexDirection: "row", gap: Spacing.two, justifyContent: "center" },
  status: { flexShrink: 1 },
});
