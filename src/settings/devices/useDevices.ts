/*
 * Loads the devices of the account whenever the screen gains focus, and signs one of them out on
 * request. Signing out runs in a fixed order: two confirmations, the end of the session, new keys
 * for the chats, then the list. The list is corrected at once on this side and afterwards loaded
 * again from the service.
 */
import { useFocusEffect } from "expo-router/react-navigation";
import { useCallback, useState } from "react";
import { useE2eeStore } from "../../crypto/e2eeStore";
import { db } from "../../db/connection";
import { ApiError } from "../../foundation/api";
import { api } from "../../foundation/endpoints";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { ourAnswer } from "../../foundation/ourAnswer";
import { confirmOwner } from "../../locks/confirmOwner";
import type { Device } from "../../model/account";
import { confirm, tell } from "../../ui/ask";
import { toast } from "../../ui/toast";
import { sortDevices } from "./deviceLabels";
import { rotateOwnKeys } from "./rotateOwnKeys";

export type DeviceList =
  { state: "loading" } | { state: "ready"; devices: Device[] } | { state: "failed"; message: string };

/** Where the account is signed in, asked anew at each visit, and how to end it there. */
export function useDevices() {
  const [list, setList] = useState<DeviceList>({ state: "loading" });
  // Starts as false, so the offer for computers appears only after the service has confirmed it.
  const [allowsComputers, setAllowsComputers] = useState(false);
  const [busyId, setBusyId] = useState<string | null>(null);

  // The two requests run side by side, and a failed health check doesn't affect the list. The
  // empty dependency array keeps the function the same between renders, so the focus effect
  // doesn't run again on each of them.
  const load = useCallback(async () => {
    api.health().then(
      (health) => setAllowsComputers(health?.computers === true),
      () => {}, // what was known last stays
    );
    try {
      const { devices } = ourAnswer(await api.me.devices(), "devices");
      setList({ state: "ready", devices: sortDevices(devices) });
    } catch (error) {
      // A list that is already on screen outlives a failed reload. The message shows only when
      // there was nothing to show.
      setList((shown) =>
        shown.state === "ready" ? shown : { state: "failed", message: errorMessage(error) },
      );
    }
  }, []);

  const retry = () => {
    // Swaps the error for the placeholders while the new request runs.
    setList({ state: "loading" });
    void load();
  };

  const signOut = async ({ id, name }: Device) => {
    if (!(await isSure(name)) || !(await confirmOwner(t("Sign out {name}", { name })))) return;
    setBusyId(id);
    try {
      await endSession(id);
    } catch (error) {
      void tell(t("Could not sign out"), errorMessage(error));
      // The keys stay as they are, since the session wasn't ended. The finally block still runs
      // and frees the row.
      return;
    } finally {
      setBusyId(null);
    }
    // Only after the session has ended, so that the device gets none of the new keys.
    rotateOwnKeys(db);
    setList((shown) =>
      shown.state === "ready"
        ? { ...shown, devices: shown.devices.filter((device) => device.id !== id) }
        : shown,
    );
    toast(t("{name} signed out", { name }), "success");
    void load();
  };

  useFocusEffect(
    useCallback(() => {
      void load();
    }, [load]),
  );
  return { list, allowsComputers, busyId, load, retry, signOut };
}

function isSure(name: string): Promise<boolean> {
  const hasKeys = useE2eeStore.getState().status === "ready";
  return confirm({
    title: t("Sign out {name}?", { name }),
    message: hasKeys
      ? t(
          "It stops getting your messages right away. To use Tolvex there again, it needs your password, then this phone or your 12-word recovery phrase.",
        )
      : t("It stops getting your messages right away and needs your password to sign in again."),
    action: t("Sign out"),
    destructive: true,
  });
}

async function endSession(deviceId: string) {
  try {
    await api.me.revokeDevice(deviceId);
  } catch (error) {
    // A 404 means that the session is gone already, which is the wanted result. So the key change
    // still follows, where an error would have skipped it.
    const isGone = error instanceof ApiError && error.status === 404;
    if (!isGone) throw error;
  }
}
