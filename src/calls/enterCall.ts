import { useAuthStore } from "../auth/authStore";
import { useE2eeStore } from "../crypto/e2eeStore";
import { sealsHere } from "../crypto/sealsHere";
import { db } from "../db/connection";
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import { TransportError } from "../foundation/transportError";
import { isLinkCall } from "../links/linkCallId";
import type { CallKind } from "../model/enumerations";
import { whenConnected } from "../sync/connection";
import { tell } from "../ui/ask";
import { toast } from "../ui/toast";
import type { AgreedCall } from "./agreedCall";
import { ensureCallPermissions } from "./callPermissions";
import { openCallScreen } from "./callScreens";
import { callIn, useCallStore } from "./callStore";
import { acceptsChangedCodes } from "./changedCodes";
import { useCallKeyStore } from "./keys/callKeyStore";
import { lacksKeys, SETUP_ERROR } from "./keys/lacksKeys";
import { forgetLeaving, tellLeft } from "./tellLeft";

interface CallEntry {
  conversationId: string;
  /** The call that the person has seen; null for one that begins here. */
  callId: string | null;
  /** What the button said. */
  kind: CallKind;
  /** Tells the service, once this phone counts as joined. */
  join(): Promise<void>;
  /** Not once they have declined or ended it, which can be while this phone still gets ready. */
  isWanted?(): boolean;
}

/** So long after a lost answer, the service's next news can still say that it heard. */
const NEWS_WITHIN_MS = 10_000;

/**
 * The one way into a call, wherever it is started, accepted or joined. Its page opens at once: the service answers while
 * that comes. Answers whether this phone is in the call. If not, the person knows why.
 */
export async function enterCall(entry: CallEntry): Promise<boolean> {
  const { conversationId, callId, kind, join, isWanted = () => true } = entry;
  const isJoined = () => useCallStore.getState().joinedConversationId === conversationId;
  if (!isJoined()) {
    const { setAnswering } = useCallStore.getState();
    setAnswering(callId);
    const agreed = await agreeTo(conversationId, callId, kind).finally(() => setAnswering(null));
    if (!agreed || !isWanted()) return false;
    // Meanwhile the person may have got in another way, as with a second tap.
    if (!isJoined()) return joinAs(agreed, conversationId, join);
  }
  openCallScreen(conversationId);
  return true;
}

/** Asks for what is missing. Null: this phone stays out. */
async function agreeTo(
  conversationId: string,
  callId: string | null,
  kind: CallKind,
): Promise<AgreedCall | null> {
  const isLink = isLinkCall(conversationId);
  const seals = isLink || sealsHere(db, conversationId, myId());
  if (!isLink) {
    const needsSetup = ["setup", "restore"].includes(useE2eeStore.getState().status);
    if (lacksKeys(callIn(conversationId)) || (seals && needsSetup)) {
      void tell(t(SETUP_ERROR)); // a toast would be behind the ringing call
      return null;
    }
    if (!(await acceptsChangedCodes(conversationId, myId(), kind))) return null;
  }
  const allowed = await ensureCallPermissions(kind);
  if (!allowed) return null;

  // What goes on in the chat when one begins here may just be ending.
  const call = isLink || !callId ? null : callIn(conversationId);
  if (call && call.callId !== callId) {
    toast(t("Call ended"));
    return null;
  }
  const told = call && (useCallKeyStore.getState().byCall[call.callId] ?? call).e2ee;
  const isSealed = seals || (call ? told?.on === true : null);
  return { callId, kind, hasCamera: allowed.hasCamera, isSealed };
}

async function joinAs(agreed: AgreedCall, conversationId: string, join: CallEntry["join"]): Promise<boolean> {
  useCallStore.getState().setJoined(conversationId, agreed);
  const { joinedAt } = useCallStore.getState();
  const isCurrent = () => {
    const now = useCallStore.getState();
    return now.joinedConversationId === conversationId && now.joinedAt === joinedAt;
  };
  openCallScreen(conversationId);
  // A question of the phone sends the app to the background, where the connection ends.
  whenConnected().catch(() => {});
  try {
    await join();
  } catch (error) {
    const wasLost = error instanceof TransportError && ["closed", "timeout"].includes(error.code);
    if (wasLost && isCurrent() && (await isThereAfterAll(conversationId, isCurrent))) return true;
    if (isCurrent()) {
      useCallStore.getState().setJoined(null);
      toast(errorMessage(error), "error");
    }
    if (wasLost) leaveUnlessJoined(conversationId);
    return false;
  }
  if (isCurrent()) {
    forgetLeaving(conversationId); // what was said before has been heard before
    return true;
  }
  // Ended here before the service had heard of it.
  leaveUnlessJoined(conversationId);
  return false;
}

function leaveUnlessJoined(conversationId: string) {
  if (useCallStore.getState().joinedConversationId !== conversationId) void tellLeft(conversationId);
}

/** Only the answer may have got lost: then the service has this person in the call, and the others hear them. */
function isThereAfterAll(conversationId: string, isCurrent: () => boolean): Promise<boolean> {
  const { snapshots } = useCallStore.getState();
  const isThere = () => callIn(conversationId)?.participants.includes(myId()) ?? false;
  return new Promise((resolve) => {
    const look = () => {
      const isSure = isThere() || !isCurrent() || useCallStore.getState().snapshots !== snapshots;
      if (isSure) finish();
    };
    const finish = () => {
      clearTimeout(timer);
      stop();
      resolve(isCurrent() && isThere());
    };
    const timer = setTimeout(finish, NEWS_WITHIN_MS);
    const stop = useCallStore.subscribe(look);
    look();
  });
}

function myId(): string {
  return useAuthStore.getState().me?.id ?? "";
}
