/*
 * Opens the scanner, reads what kind of code was found, and passes this phone's keys to the device
 * behind it. Both paths ask the user first, then have the owner confirmed, and only then hand
 * anything over. The running state covers just the handover itself, and it is cleared whether that
 * works or fails.
 */
import { useState } from "react";
import {
  type HandoffTarget,
  type LinkTarget,
  parseHandoffCode,
  parseLinkCode,
} from "../../auth/keys/handoffCodes";
import { handKeysTo, linkComputer } from "../../auth/keys/keySetup";
import { toB64 } from "../../crypto/primitives";
import { api } from "../../foundation/endpoints";
import { errorMessage } from "../../foundation/errorMessage";
import { msg, t } from "../../foundation/i18n";
import { ourAnswer } from "../../foundation/ourAnswer";
import { confirmOwner } from "../../locks/confirmOwner";
import { confirm, tell } from "../../ui/ask";
import { askForCamera } from "../../ui/cameraAccess";
import { whenSheetsSettled } from "../../ui/sheets";
import { toast } from "../../ui/toast";
import { webClient } from "./webClient";

/** What the code that is looked for belongs to. */
type NewDevice = "phone" | "computer";

interface KeyTransferOptions {
  /** Null for a phone that isn't known. */
  nameOf(deviceId: string): string | null;
  /** The list of devices is out of date. */
  onChange(): void;
}

/** A linked computer signs in by itself, a moment after it was approved. */
const SIGN_IN_MS = 3000;

/** Scans the code of a new phone or a computer, and lets it have this phone's keys. */
export function useKeyTransfer({ nameOf, onChange }: KeyTransferOptions) {
  // Chooses the words of the scanner and of the message about a wrong code. It doesn't limit which
  // codes are accepted.
  const [sought, setSought] = useState<NewDevice>("phone");
  const [isScanning, setScanning] = useState(false);
  // Names the card that shows progress, and is null when no handover runs.
  const [running, setRunning] = useState<NewDevice | null>(null);

  const startScan = async (device: NewDevice) => {
    const reason = t("To scan the new phone's code, let Tolvex use the camera in Settings.");
    // Without the camera nothing opens, and the kind sought before stays.
    if (!(await askForCamera(reason))) return;
    setSought(device);
    setScanning(true);
  };
  const stopScan = () => setScanning(false);

  const take = async (text: string) => {
    stopScan();
    // The scanner has to be out of the way before the next question opens, so the code waits for
    // it to settle.
    await whenSheetsSettled();
    // Whichever of the two buttons was tapped: what counts is the code.
    const computer = parseLinkCode(text);
    const phone = parseHandoffCode(text);
    // A computer's code has precedence. With the phone card tapped and a computer's code scanned,
    // the link is offered all the same.
    if (computer) await offerLink(computer);
    else if (phone) await offerKeys(phone);
    else await explain(sought);
  };

  const offerLink = async (target: LinkTarget) => {
    try {
      // Looked up before the question, so that the user sees the name and a code that doesn't
      // match fails before anything is asked. Inside the try, so that this failure is told as
      // well.
      const name = await computerShowing(target);
      const isSure = await confirm({
        title: t("Link {name}?", { name }),
        message: t(
          "It gets your keys and can read all your chats, like this phone. Only link a computer in front of you: never scan a code someone sent you.",
        ),
        action: t("Link"),
      });
      // Leaving here passes through the finally block, which sets a state that is null already.
      if (!isSure || !(await confirmOwner(t("Link a computer")))) return;
      setRunning("computer");
      await linkComputer(target);
      toast(t("{name} is linked", { name }), "success");
      // A reload right away could come before the computer has signed in and miss it, hence the
      // wait of 3 seconds.
      setTimeout(onChange, SIGN_IN_MS);
    } catch (error) {
      void tell(t("Could not link it"), errorMessage(error));
    } finally {
      setRunning(null);
    }
  };

  // The name comes from the loaded list here, with no request before the question, unlike the link
  // of a computer.
  const offerKeys = async (target: HandoffTarget) => {
    const isSure = await confirm({
      title: t("Unlock your chats on {value}?", { value: nameOf(target.deviceId) ?? t("the new phone") }),
      message: t(
        "It gets your keys and can read all your chats, like this phone. Only do this for a phone or tablet of your own.",
      ),
      action: t("Unlock"),
    });
    if (!isSure || !(await confirmOwner(t("Unlock your chats on another phone")))) return;
    setRunning("phone");
    try {
      // The name in the toast is the one returned by the handover, so it is there even when the
      // list didn't know the phone.
      const name = await handKeysTo(target);
      toast(t("{name} is unlocking your chats", { name }), "success");
      // No wait as for a computer: a phone that shows this code has signed in before.
      onChange();
    } catch (error) {
      void tell(t("Could not unlock it"), errorMessage(error));
    } finally {
      setRunning(null);
    }
  };

  return { sought, isScanning, running, startScan, stopScan, take };
}

/** Refuses a code whose key is not the one that the computer gave the service. */
async function computerShowing({ linkId, publicKey }: LinkTarget): Promise<string> {
  const link = ourAnswer(await api.links.view(linkId), "device");
  // The scanned key is bytes and the service's is text, so the first is encoded before comparing.
  // A difference throws, and the link stops before any keys are sent.
  if (link.publicKey !== toB64(publicKey)) {
    throw new Error(msg("That code does not match. Show a new one on the computer."));
  }
  return link.device.name;
}

/**
 * Reached when the text is neither kind of code. The advice follows the card that was tapped, as
 * the code gives no clue.
 */
function explain(sought: NewDevice): Promise<void> {
  return sought === "computer"
    ? tell(
        t("That isn't a computer's code"),
        t("On the computer, open {address}. Then scan the code it shows.", { address: webClient() }),
      )
    : tell(
        t("That isn't a new phone's code"),
        t(
          "On the new phone, sign in to Tolvex and tap Unlock from my other phone. Then scan the code it shows.",
        ),
      );
}
