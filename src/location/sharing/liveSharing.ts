import { useAuthStore } from "../../auth/authStore";
import type { OwnItemKey } from "../../crypto/itemKeys";
import { db } from "../../db/connection";
import type { AppDatabase } from "../../db/handle";
import { ApiError, apiFetch } from "../../foundation/api";
import { api } from "../../foundation/endpoints";
import { locale, msg, t } from "../../foundation/i18n";
import { LIVE_SHARE_MINUTES } from "../../model/limits";
import type { StartLiveShareRequest } from "../../model/location";
import type { LiveShareView } from "../../model/views";
import { location } from "../../platform/location";
import { applyLiveShare, removeLiveShare } from "../../sync/applyLocations";
import { maybeEngine } from "../../sync/engineInUse";
import { ask } from "../../ui/ask";
import { askIfNeeded, oneAtATime } from "../../ui/prompts";
import { myLiveShares } from "../shareQueries";
import {
  forgetOwnLiveKeys,
  inChatsTurn,
  keepOwnLiveKey,
  ownLiveKey,
  postKeys,
  sealForShare,
  shareWindowOf,
} from "./ownLiveKeys";
import { agreeOnPlain, askForPlain, forbidPlain } from "./plainShares";
import { postCurrentPosition } from "./sendPosition";
import { clearShareWindow, saveShareWindow } from "./shareWindow";

/** "while-open": positions go out only while the app runs. */
type SharingOutcome = "denied" | "while-open" | "sharing";

interface ShareChoice {
  /** Null until it is stopped. */
  minutes: number | null;
  /** Worded at each read, so it follows the language. */
  readonly label: string;
}

const LABELS: Record<(typeof LIVE_SHARE_MINUTES)[number], string> = {
  15: msg("15 min"),
  60: msg("1 hour"),
  480: msg("8 hours"),
};

export const SHARE_CHOICES: ShareChoice[] = [...LIVE_SHARE_MINUTES, null].map((minutes) => ({
  minutes,
  get label() {
    return minutes === null ? t("Until I stop") : t(LABELS[minutes]);
  },
}));

/** Until the app starts anew: whoever has said no is not asked at each share. */
let backgroundDeclined = false;

export async function startSharingIn(
  conversationId: string,
  minutes: number | null,
): Promise<SharingOutcome> {
  const access = await askIfNeeded(location.access, location.askAccess);
  if (!access.granted) return "denied";
  const isInBackground = await askForBackground();

  await inChatsTurn(conversationId, async () => {
    const meId = useAuthStore.getState().me?.id;
    if (!meId) throw new Error("Nobody is signed in");
    const sealing = await sealForShare(db, conversationId);
    const undo = sealing ? sealNow(db, meId, conversationId, sealing.key) : askForPlain(db, conversationId);
    // Before the request: a share that is sealed from now on must not find the old window's leave to send in the clear.
    await refreshShareWindow(meId);
    const share = await requestShare(meId, conversationId, { minutes, sealed: sealing?.request }, undo);
    db.transaction((tx) => {
      const now = Date.now();
      applyLiveShare(tx, share, now - (maybeEngine()?.serverNow() ?? now));
      if (sealing) return;
      agreeOnPlain(tx, conversationId);
      forgetOwnLiveKeys(tx, meId, conversationId);
    });
    await refreshShareWindow(meId).catch(() => {}); // the keeper tries again
    if (sealing?.rest.length) {
      postKeys(conversationId, sealing.key.keyId, sealing.rest).catch(() => {}); // they are given out at the next sync
    }
  });
  postCurrentPosition().catch(() => {}); // the next one follows soon
  return isInBackground ? "sharing" : "while-open";
}

export async function stopSharingIn(conversationId: string, meId: string) {
  await inChatsTurn(conversationId, async () => {
    try {
      await api.conversations.stopLiveLocation(conversationId);
    } catch (error) {
      if (!(error instanceof ApiError && error.status === 404)) throw error; // else it is over already
    }
    db.transaction((tx) => {
      removeLiveShare(tx, meId, conversationId);
      forgetOwnLiveKeys(tx, meId, conversationId);
      forbidPlain(tx, conversationId);
    });
    await refreshShareWindow(meId).catch(() => {}); // the keeper tries again
  });
}

/** The task that runs without the app then knows what the database says. */
export async function refreshShareWindow(meId: string) {
  const window = shareWindowOf(db, meId, useAuthStore.getState().deviceId);
  await (window ? saveShareWindow(window) : clearShareWindow());
}

export function shareTimeLeft(end: number | null, now = Date.now()): string {
  if (end === null) return t("until you stop");
  const left = Math.max(1, Math.round((end - now) / 60_000));
  const time = new Date(end).toLocaleTimeString(locale(), { hour: "2-digit", minute: "2-digit" });
  if (left < 60) return t("until {time} · {minutes} min left", { time, minutes: left });
  const [hours, rest] = [Math.floor(left / 60), left % 60];
  return rest > 0
    ? t("until {time} · {hours} h {rest} min left", { time, hours, rest })
    : t("until {time} · {hours} h left", { time, hours });
}

async function askForBackground(): Promise<boolean> {
  if ((await location.backgroundAccess()).granted) return true;
  if (backgroundDeclined || !location.worksInBackground) return false;
  const answer = await ask({
    title: t("Keep sharing when Tolvex is closed?"),
    message: t(
      "On the next screen, choose “Allow all the time” so the chat keeps seeing you move with the app closed.",
    ),
    buttons: [
      { key: "open", label: t("Only while open"), style: "cancel" },
      { key: "always", label: t("Continue") },
    ],
  });
  backgroundDeclined = answer !== "always";
  return !backgroundDeclined && (await oneAtATime(location.askBackgroundAccess)).granted;
}

/**
 * The key is kept before the service hears of it: should its answer be lost, or the app end, the share runs, and this
 * device can go on with it. Answers how to take that back.
 */
function sealNow(tx: AppDatabase, meId: string, conversationId: string, key: OwnItemKey): () => void {
  const earlier = ownLiveKey(tx, meId, conversationId);
  const allowPlain = tx.transaction((inner) => {
    keepOwnLiveKey(inner, meId, conversationId, key);
    return forbidPlain(inner, conversationId);
  });
  return () => {
    if (earlier) keepOwnLiveKey(db, meId, conversationId, earlier);
    else forgetOwnLiveKeys(db, meId, conversationId);
    allowPlain();
  };
}

async function requestShare(
  meId: string,
  conversationId: string,
  body: StartLiveShareRequest,
  undo: () => void,
) {
  const path = `/conversations/${conversationId}/live-location`;
  const request = () => apiFetch<LiveShareView>(path, { method: "PUT", body });
  try {
    return await request();
  } catch (error) {
    if (error instanceof ApiError && error.status >= 400 && error.status < 500) {
      undo(); // what ran before goes on
      throw error;
    }
  }
  // Without an answer nobody knows, and the new one counts. Asking for the same once more changes nothing.
  try {
    return await request();
  } catch (error) {
    const hadOne = myLiveShares(db, meId).some(({ conversation }) => conversation.id === conversationId);
    // The person hears that nothing is shared. If this fails as well, the next sync shows what runs.
    if (!hadOne) stopSharingIn(conversationId, meId).catch(() => {});
    throw error;
  }
}
