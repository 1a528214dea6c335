import { useEffect, useState } from "react";
import { useAuthStore } from "../../auth/authStore";
import { db } from "../../db/connection";
import { useDbQuery } from "../../db/liveQuery";
import { getApiToken } from "../../foundation/api";
import { api } from "../../foundation/endpoints";
import { t } from "../../foundation/i18n";
import { appState } from "../../platform/appState";
import { location } from "../../platform/location";
import type { Fix } from "../../platform/locationContract";
import { useConnectionStore } from "../../sync/connectionStore";
import { toast } from "../../ui/toast";
import { useNow } from "../../ui/useNow";
import { sharesHere } from "../shareQueries";
import { type SharingMode, syncWithPreference } from "./access";
import { alignShares, chatsOutOfLine } from "./alignShares";
import { refreshShareWindow, shareWindowOf } from "./ownShares";
import { sendPosition, toUpdate } from "./sendPosition";
import { clearShareWindow, readShareWindow } from "./shareWindow";

const SHARE_TABLES = ["own_shares", "live_shares", "conversations"] as const;
const WATCH_PACE = { distanceM: 30, intervalMs: 30_000 };

/** Keeps what sends positions in step with the shares of this device. Draws nothing. */
export function LiveLocationKeeper({ meId }: { meId: string }) {
  const now = useNow();
  const deviceId = useAuthStore((auth) => auth.deviceId);
  // As texts: most ticks of the clock change nothing, and then nothing is written or asked.
  const shares = useDbQuery(
    (db) =>
      sharesHere(db, meId, deviceId, now)
        .map(({ conversationId, startedAt, until }) => [conversationId, startedAt, until].join(":"))
        .join(),
    [meId, deviceId, now],
    SHARE_TABLES,
  );
  const windowText = useDbQuery(
    (db) => JSON.stringify(shareWindowOf(db, meId, deviceId, now)),
    [meId, deviceId, now],
    [...SHARE_TABLES, "sender_keys"],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: the text tells when; what is saved must be newer than it
  useEffect(() => {
    refreshShareWindow(db, meId).catch(() => {}); // the next change, or the next start, writes it again
  }, [meId, windowText]);
  useEffect(
    () => () => {
      // Android takes the screen down when the app is swiped away, and the task still needs the window then.
      if (useAuthStore.getState().me?.id === meId) return;
      clearShareWindow().catch(() => {}); // goes with the account's other secrets
    },
    [meId],
  );

  useAlignment(meId, now);
  useWatch(useSharingMode(shares));
  useOldSetting();
  return null;
}

/** Each connection does this by itself. Here, what changes or fails during one. */
function useAlignment(meId: string, now: number) {
  const isSynced = useConnectionStore((store) => store.state === "synced");
  const chats = useDbQuery(
    (db) => chatsOutOfLine(db, meId).join(),
    [meId, now],
    [...SHARE_TABLES, "conversation_members", "users", "identity_keys", "sender_keys"],
  );
  const minute = Math.floor(now / 60_000);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what failed is tried again each minute
  useEffect(() => {
    if (chats && isSynced) void alignShares(db, meId);
  }, [meId, chats, isSynced, minute]);
}

/** Asks again whenever the person comes back, perhaps from the system's settings. */
function useSharingMode(shares: string): SharingMode {
  const [mode, setMode] = useState<SharingMode>("off");
  useEffect(() => {
    let latest = 0;
    const sync = async () => {
      const run = ++latest;
      const next = await syncWithPreference(shares !== "");
      if (run === latest) setMode(next);
    };
    void sync();
    const stop = appState.onChange((phase) => {
      if (phase === "active") void sync();
    });
    return () => {
      latest = Number.POSITIVE_INFINITY;
      stop();
    };
  }, [shares]);
  return mode;
}

/** Without leave to run in the background, positions go out from here while the app runs. */
function useWatch(mode: SharingMode) {
  useEffect(() => {
    if (mode !== "watch") return;
    const watching = location.watch(WATCH_PACE, (fix) => {
      sendFix(fix).catch(() => {}); // the next one is sent anew
    });
    return () => {
      watching.then(
        (stop) => stop(),
        () => {},
      );
    };
  }, [mode]);
}

async function sendFix(fix: Fix) {
  const token = getApiToken();
  if (token) await sendPosition(token, toUpdate(fix), await readShareWindow());
}

/** Earlier versions shared with everybody or nobody. */
function useOldSetting() {
  const isOn = useAuthStore((auth) => auth.me?.locationSharing ?? false);
  const isSynced = useConnectionStore((store) => store.state === "synced");
  useEffect(() => {
    if (!isOn || !isSynced) return;
    const turnOff = async () => {
      useAuthStore.getState().setMe(await api.me.update({ locationSharing: false }));
      toast(t("Live location is now shared per chat, from its map"), "info");
    };
    turnOff().catch(() => {}); // tried again at the next sync
  }, [isOn, isSynced]);
}
