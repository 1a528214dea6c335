import { refreshEncryptionState } from "../crypto/core";
import { acceptChange, verifiedChangesIn } from "../crypto/identity";
import { verifiedKeyOf } from "../crypto/identityPins";
import { db } from "../db/connection";
import { activeMemberIds } from "../db/peopleQueries";
import { t } from "../foundation/i18n";
import type { CallKind } from "../model/enumerations";
import { changedCodesWarning } from "../people/changedCodes";
import { firstNameOf } from "../people/names";
import { appActive } from "../sync/backgroundPolicy";
import { ask } from "../ui/ask";
import { toast } from "../ui/toast";
import { callPages } from "./callPages";
import { ringsMe, useCallStore } from "./callStore";

/** Nobody waits longer for a call than this to learn of new codes. */
const LOOK_MS = 2000;
/** Sooner, nobody wonders why nothing happens. */
const NOTICE_AFTER_MS = 300;

/**
 * Asks what the chat asks before a message: whether to go on with verified contacts whose security codes have changed.
 * Where the question can't be seen, the answer is no.
 */
export async function acceptsChangedCodes(
  conversationId: string,
  meId: string,
  kind: CallKind,
): Promise<boolean> {
  const isVerified = (userId: string) => userId !== meId && verifiedKeyOf(db, userId) !== null;
  if (!activeMemberIds(db, conversationId).some(isVerified)) return true;
  const inTime = new Promise((resolve) => setTimeout(resolve, LOOK_MS));
  const notice = setTimeout(toast, NOTICE_AFTER_MS, t("Connecting…"));
  await Promise.race([refreshEncryptionState(conversationId), inTime]);
  clearTimeout(notice);

  const userIds = verifiedChangesIn(db, conversationId, meId);
  if (userIds.length === 0) return true;
  if (!appActive()) return false;
  const { title, reason } = changedCodesWarning(db, userIds);
  const compare = {
    key: "compare",
    label: t("Compare {value}'s code", { value: firstNameOf(db, userIds[0]) }),
  };
  const answer = await ask({
    ...{ title, message: reason },
    buttons: [
      ...(ringsMe(useCallStore.getState(), meId) ? [] : [compare]), // its page would lie below what rings
      { key: "call", label: kind === "video" ? t("Video call") : t("Voice call") },
      { key: "cancel", label: t("Cancel"), style: "cancel" },
    ],
  });
  if (answer === "compare") callPages.compareCode(userIds[0]);
  if (answer !== "call") return false;
  for (const userId of userIds) acceptChange(db, userId);
  return true;
}
