import { useState } from "react";
import { useAuthStore } from "../auth/authStore";
import { refreshIdentity, setVerified } from "../crypto/identity";
import { checkScanned } from "../crypto/securityCodes";
import { db } from "../db/connection";
import { t } from "../foundation/i18n";
import { haptics } from "../platform/haptics";
import { screenReader } from "../platform/screenReader";
import { askForCamera } from "../ui/cameraAccess";
import { toast } from "../ui/toast";
import { SCAN_PROBLEMS, type ScanProblem } from "./scanProblems";
import type { ShownCode } from "./useSecurityCode";

interface Verification {
  userId: string;
  /** The contact's first name. */
  name: string;
  code: ShownCode | null;
}

/** Comparing codes, by camera or by eye. */
export function useVerification({ userId, name, code }: Verification) {
  const [isScanning, setScanning] = useState(false);
  /** What was wrong with the last scan, and for which key of the contact: it says nothing about the next one. */
  const [failed, setFailed] = useState<{ problem: ScanProblem; identityKey: string } | null>(null);

  const markVerified = (isScanned: boolean) => {
    // The key may have changed since the code was drawn.
    if (!code || !setVerified(db, userId, true, code.identityKey)) {
      toast(t("{name}'s code just changed. Compare the new one.", { name }), "error");
      return;
    }
    setFailed(null);
    haptics.play("success");
    toast(
      isScanned
        ? t("The codes match. Let {name} scan yours too.", { name })
        : t("{name} is verified", { name }),
      "success",
    );
  };

  const startScan = async () => {
    setFailed(null);
    const reason = t(
      "To scan {name}'s code, let Tolvex use the camera in Settings. You can also compare the numbers instead.",
      { name },
    );
    if (await askForCamera(reason)) setScanning(true);
  };

  const onScanned = (text: string) => {
    setScanning(false);
    const meId = useAuthStore.getState().me?.id;
    if (!code || !meId) return;
    const outcome = checkScanned(text, code.value, meId, userId);
    if (outcome === "match") {
      markVerified(true);
      return;
    }
    setFailed({ problem: outcome, identityKey: code.identityKey });
    screenReader.announce(t(SCAN_PROBLEMS[outcome].title));
    haptics.play("error");
    // Perhaps the contact has new keys. Without an answer the notice stands as it is.
    if (outcome === "mismatch") refreshIdentity(db, userId).catch(() => {});
  };

  return {
    problem: failed && failed.identityKey === code?.identityKey ? failed.problem : null,
    isScanning,
    startScan,
    stopScan: () => setScanning(false),
    onScanned,
    confirm: () => markVerified(false),
  };
}
