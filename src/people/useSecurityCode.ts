import { useEffect, useState } from "react";
import { useE2eeStore } from "../crypto/e2eeStore";
import { identityOf, markNoticed, refreshIdentity, verifiedChange } from "../crypto/identity";
import { securityCode } from "../crypto/securityCodes";
import { db } from "../db/connection";
import { useDbQuery } from "../db/liveQuery";

export interface ShownCode {
  /** 12 groups of five digits. */
  value: string;
  /** The contact's key that it was made from. */
  identityKey: string;
}

/** What this phone knows of a contact's key, live, with the code that the two people compare. */
export function useSecurityCode(userId: string) {
  const identity = useDbQuery((db) => identityOf(db, userId), [userId], ["identity_keys"]);
  const hasChangedSinceVerified = useDbQuery(
    (db) => verifiedChange(db, userId),
    [userId],
    ["identity_keys", "kv"],
  );
  const hasOwnKeys = useE2eeStore(({ status }) => status === "ready");
  const [hasLookedUp, setLookedUp] = useState(false);
  const [made, setMade] = useState<ShownCode | null>(null);

  useEffect(() => {
    // Without an answer the key known here will do.
    refreshIdentity(db, userId)
      .catch(() => {})
      .finally(() => setLookedUp(true));
  }, [userId]);

  const changedAt = identity?.changedAt ?? null;
  useEffect(() => {
    // Who comes here has seen the change: the chat need not tell of it any more.
    if (changedAt !== null) markNoticed(db, userId);
  }, [userId, changedAt]);

  const identityKey = identity?.identityKey ?? null;
  useEffect(() => {
    if (identityKey === null || !hasOwnKeys) return;
    let isCurrent = true;
    void securityCode(userId, identityKey).then((value) => {
      if (isCurrent) setMade(value === null ? null : { value, identityKey });
    });
    return () => {
      isCurrent = false;
    };
  }, [userId, identityKey, hasOwnKeys]);

  const code = hasOwnKeys && made?.identityKey === identityKey ? made : null;
  return { identity, hasChangedSinceVerified, hasLookedUp, code };
}
