import { useAuthStore } from "../../auth/authStore";
import { db } from "../../db/connection";
import { accountInUse } from "../../foundation/accountInUse";
import { ApiError } from "../../foundation/api";
import { locale, msg, t } from "../../foundation/i18n";
import { LIVE_SHARE_MINUTES } from "../../model/limits";
import { location } from "../../platform/location";
import { ask } from "../../ui/ask";
import { askIfNeeded, oneAtATime } from "../../ui/prompts";
import { myLiveShares, sharesHere } from "../shareQueries";
import {
  alignShare,
  chatsOfThisDevice,
  isStillHere,
  isStillShared,
  requestShare,
  showShare,
  tellOfStop,
} from "./alignShares";
import { beginWithUpdates } from "./backgroundTask";
import { sealForShare } from "./ownLiveKeys";
import {
  inChatsTurn,
  keepOwnShare,
  listedShare,
  newShare,
  noteStart,
  noteStop,
  ownShareIn,
  refreshShareWindow,
  voidAllPresses,
  watchStops,
} from "./ownShares";
import { postCurrentPosition } from "./sendPosition";

/** "while-open": positions go out only while the app runs. "stopped": the person did so before it had begun. */
type SharingOutcome = "denied" | "while-open" | "sharing" | "stopped";

interface ShareChoice {
  /** Null until it is stopped. */
  minutes: number | null;
  /** Worded at each read, so it follows the language. */
  readonly label: string;
}

interface Press {
  /** Of a share that the person saw already, from here or elsewhere. */
  isChange: boolean;
  isVoid(): boolean;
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
  const press = watchPress(conversationId);
  const access = await askIfNeeded(location.access, location.askAccess);
  if (!access.granted) return "denied";
  const isInBackground = await askForBackground();

  const begin = () => inChatsTurn(conversationId, () => start(conversationId, minutes, press));
  await (isInBackground ? beginWithUpdates(begin) : begin());
  if (press.isVoid()) return "stopped";
  postCurrentPosition().catch(() => {}); // the next one follows soon
  return isInBackground ? "sharing" : "while-open";
}

/**
 * Holds from this moment on, and the service hears of it as soon as it can be reached. Only what another device shares
 * goes on until then: so this fails when it can't be reached now.
 */
export async function stopSharingIn(conversationId: string, meId: string) {
  const { deviceId } = useAuthStore.getState();
  const sharer = listedShare(db, meId, conversationId)?.deviceId;
  const isElsewhere = deviceId && sharer && sharer !== deviceId;
  try {
    noteStop(db, meId, conversationId);
  } finally {
    // Also with a full disk
    tellOfStop(db, conversationId).catch(() => {}); // tried again in its turn
  }
  try {
    await refreshShareWindow(db, meId);
  } finally {
    const telling = alignShare(db, meId, conversationId);
    telling.catch(() => {}); // the keeper tries again
    if (isElsewhere) await telling;
  }
}

/**
 * Before this device leaves the account, for good or for a while. Nothing goes out any more; answers the chats whose
 * shares the service has to end.
 */
export function stopAllSharing(meId: string): string[] {
  voidAllPresses();
  let chats: string[] = [];
  try {
    chats = chatsOfThisDevice(db, meId);
    db.transaction((tx) => {
      for (const conversationId of chats) noteStop(tx, meId, conversationId);
    });
  } catch {
    // A full or damaged database keeps nobody from leaving.
  }
  refreshShareWindow(db, meId).catch(() => {}); // without its task, nothing reads it
  return chats;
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
 * Whoever sees a share changes or moves that one: when it ends elsewhere before the answer comes, the press is void, as
 * after a "Stop" here.
 */
function watchPress(conversationId: string): Press {
  const isStopped = watchStops(conversationId);
  const meId = useAuthStore.getState().me?.id ?? "";
  const isChange = myLiveShares(db, meId).some(({ share }) => share.conversationId === conversationId);
  noteStart(conversationId, isChange);
  let isOver = false;
  const isVoid = () => {
    isOver ||= isStopped() || (isChange && !listedShare(db, meId, conversationId));
    return isOver;
  };
  return { isChange, isVoid };
}

async function start(conversationId: string, minutes: number | null, { isChange, isVoid }: Press) {
  const account = accountInUse();
  const meId = useAuthStore.getState().me?.id;
  if (!meId) throw new Error("Nobody is signed in");
  const until = minutes === null ? null : Date.now() + minutes * 60_000;
  const sealing = await sealForShare(db, conversationId);
  if (isVoid() || !account.isCurrent()) return;

  // Until the answer is here, what ran before is what the person wants, or nothing: so it stays when none comes.
  const earlier = ownShareIn(db, conversationId);
  const isRunning = sharesHere(db, meId, null).some((share) => share.conversationId === conversationId);
  const startedAt = earlier?.startedAt ?? null; // what the service has yet to hear is stopped goes by this
  keepOwnShare(db, {
    ...(isRunning ? earlier! : { ...newShare(meId, conversationId), startedAt, key: sealing?.key ?? null }),
    ...{ isSettled: false, isPlain: isRunning && earlier!.isPlain && !sealing },
  });
  await refreshShareWindow(db, meId);
  if (isVoid()) return;

  const request = () => requestShare(conversationId, until, sealing);
  try {
    const { view, agreed } = await request().catch(async (error) => {
      const isRefused = error instanceof ApiError && error.status >= 400 && error.status < 500;
      const goesOn = () => (isRunning ? isStillHere(earlier!) : isStillShared(conversationId));
      if (isRefused || (isChange && !(await goesOn())) || isVoid()) throw error;
      return request(); // asking for the same once more changes nothing
    });
    if (!account.isCurrent()) return;
    db.transaction((tx) => {
      const isOver = isVoid(); // asked before the answer shows one again
      showShare(tx, view);
      if (!isOver) keepOwnShare(tx, { ...newShare(meId, conversationId), ...agreed });
    });
  } catch (error) {
    alignShare(db, meId, conversationId).catch(() => {}); // the keeper tries again
    if (!isVoid()) throw error;
  } finally {
    if (account.isCurrent()) await refreshShareWindow(db, meId).catch(() => {}); // the keeper tries again
  }
}
