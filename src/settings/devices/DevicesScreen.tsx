/*
 * Shows where the account is signed in, lets the user end those sessions, and offers to give this
 * phone's keys to a new phone or a computer. useDevices supplies the list and the sign-out,
 * useKeyTransfer the scanning and handing over. The two meet in this component: the transfer looks
 * up device names in the list and has it loaded again when something changed.
 */
import Animated, { FadeOut, LinearTransition } from "react-native-reanimated";
import { useE2eeStore } from "../../crypto/e2eeStore";
import { t } from "../../foundation/i18n";
import { Button } from "../../ui/Button";
import { Card } from "../../ui/controls/Card";
import { Divider } from "../../ui/controls/Divider";
import { ROW_TEXT_START } from "../../ui/controls/Row";
import { EmptyState } from "../../ui/EmptyState";
import { GateTip } from "../../ui/GateLayout";
import { QrScanner } from "../../ui/QrScanner";
import { Screen } from "../../ui/Screen";
import { ThemedText } from "../../ui/Text";
import { useNow } from "../../ui/useNow";
import { DeviceRow, LoadingRow } from "./DeviceRow";
import { NewDeviceCard } from "./NewDeviceCard";
import { type DeviceList, useDevices } from "./useDevices";
import { useKeyTransfer } from "./useKeyTransfer";
import { webClient } from "./webClient";

/**
 * One scanner serves both cards. The kind that was tapped picks its title and hint, while the
 * scanned code itself decides what happens next. A failed list takes the place of the card with
 * the rows, and the two cards above stay usable. While loading, two placeholder rows fill the
 * card. Rows are keyed by device id, so a device that was signed out fades for 160 ms while the
 * others slide into place. The divider belongs to the row below it: three devices get two
 * dividers, and the first row has none.
 */
export function DevicesScreen() {
  // Both cards depend on this, as a phone whose own keys aren't ready has none to pass on. The
  // list and the sign-out work without them.
  const hasKeys = useE2eeStore(({ status }) => status === "ready");
  // A computer is offered only when the service reports that it allows them, on top of the keys
  // being ready.
  const { list, allowsComputers, busyId, load, retry, signOut } = useDevices();
  // The lookup gives null while the list isn't ready or when the id isn't in it, and the question
  // then speaks of "the new phone".
  const { sought, isScanning, running, startScan, stopScan, take } = useKeyTransfer({
    nameOf: (id) => devicesIn(list).find((device) => device.id === id)?.name ?? null,
    onChange: load,
  });
  // One time for all rows, so their labels can't disagree about what "now" is.
  const now = useNow();

  return (
    <Screen scroll header>
      <ThemedText secondary>
        {t(
          "Where your account is signed in. If you don't recognise a device, sign it out, then change your password.",
        )}
      </ThemedText>
      {hasKeys && (
        <NewDeviceCard
          icon="qr-code-outline"
          title={t("Set up a new phone")}
          text={t(
            "Signed in on a new phone or tablet? Scan the code it shows to unlock your chats there, without your recovery phrase.",
          )}
          action={t("Set up a new phone")}
          isRunning={running === "phone"}
          onPress={() => startScan("phone")}
        />
      )}
      {hasKeys && allowsComputers && (
        <NewDeviceCard
          icon="desktop-outline"
          title={t("Use Tolvex on a computer")}
          text={`${t("Open {address} on the computer, then scan the code it shows: your chats, calls and keys come along.", { address: webClient() })} ${t("A computer you don't use for 30 days is signed out automatically.")}`}
          action={t("Link a computer")}
          isRunning={running === "computer"}
          onPress={() => startScan("computer")}
        />
      )}

      {list.state === "failed" ? (
        <EmptyState
          icon="cloud-offline-outline"
          title={t("Couldn't load your devices")}
          text={list.message}
          action={<Button title={t("Try again")} variant="secondary" onPress={retry} />}
        />
      ) : (
        <Card padded={false}>
          {list.state === "loading" && (
            <>
              <LoadingRow />
              <LoadingRow />
            </>
          )}
          {devicesIn(list).map((device, index) => (
            <Animated.View
              key={device.id}
              exiting={FadeOut.duration(160)}
              layout={LinearTransition.springify().damping(20)}
            >
              {index > 0 && <Divider inset={ROW_TEXT_START} />}
              <DeviceRow
                device={device}
                now={now}
                busy={busyId === device.id}
                onSignOut={() => signOut(device)}
              />
            </Animated.View>
          ))}
        </Card>
      )}

      <GateTip
        icon="key-outline"
        text={t(
          "Signing a device out ends its session and removes its keys. Your chats move to new keys too, so it can't read anything you send afterwards.",
        )}
      />
      <QrScanner
        visible={isScanning}
        title={sought === "computer" ? t("Scan the computer's code") : t("Scan the new phone's code")}
        hint={
          sought === "computer"
            ? t("Open {address} on the computer. Hold its code inside the frame.", { address: webClient() })
            : t(
                "On the new phone, sign in to Tolvex and tap Unlock from my other phone. Hold its code inside the frame.",
              )
        }
        onScanned={take}
        onClose={stopScan}
      />
    </Screen>
  );
}

/**
 * Gives an empty list while loading or after a failure, so that the rows and the name lookup need
 * no check of the state.
 */
function devicesIn(list: DeviceList) {
  return list.state === "ready" ? list.devices : [];
}
