import { useEffect, useState } from "react";
import { agreementKeyPair, type KeyPair, toB64 } from "../../crypto/primitives";
import { ApiError } from "../../foundation/api";
import { api } from "../../foundation/endpoints";
import { errorMessage } from "../../foundation/errorMessage";
import { msg } from "../../foundation/i18n";
import { type LinkClaimResponse, LinkStartResponse } from "../../model/deviceLinks";
import { useAuthStore } from "../authStore";
import { getDeviceInfo } from "../deviceInfo";
import { linkCodeText, openLink } from "../keys/handoffCodes";
import { restoreEncryptionFrom } from "../keys/keySetup";

export type ComputerLinkState =
  | { phase: "starting" }
  | { phase: "showing"; code: string }
  /** The phone has approved: the computer signs in and gets its keys. */
  | { phase: "linking" }
  /** To be tried again in a moment. */
  | { phase: "failed"; message: string };

const CLAIM_MS = 2000;
const RETRY_MS = 5000;

/** Asks for codes as long as the component is shown, or until a phone has scanned one. */
export function useComputerLink(): ComputerLinkState {
  const [state, setState] = useState<ComputerLinkState>({ phase: "starting" });
  useEffect(() => linkThisComputer(setState), []);
  return state;
}

/** Answers how to stop. From then on nothing is asked, and no answer counts. */
export function linkThisComputer(show: (state: ComputerLinkState) => void): () => void {
  const stopping = new AbortController();
  void showCodes(show, stopping.signal);
  return () => stopping.abort();
}

async function showCodes(show: (state: ComputerLinkState) => void, stopped: AbortSignal) {
  while (!stopped.aborted) {
    try {
      const own = agreementKeyPair();
      const link = await startLink(own);
      if (stopped.aborted) return;
      show({ phase: "showing", code: linkCodeText({ linkId: link.linkId, publicKey: own.publicKey }) });
      const approved = await awaitPhone(link, stopped);
      if (!approved || stopped.aborted) continue;
      show({ phase: "linking" });
      return await signIn(approved, own, link.linkId);
    } catch (error) {
      if (stopped.aborted) return;
      show({ phase: "failed", message: errorMessage(error) });
      await pause(RETRY_MS, stopped);
    }
  }
}

async function startLink(own: KeyPair): Promise<LinkStartResponse> {
  const answer = await api.links.start({ publicKey: toB64(own.publicKey), device: getDeviceInfo() });
  const link = LinkStartResponse.safeParse(answer);
  if (!link.success) throw new Error(msg("Something went wrong"));
  return link.data;
}

type Approved = Extract<LinkClaimResponse, { status: "linked" }>;

/** Null once the code has run out. */
async function awaitPhone(
  { linkId, claim, expiresAt }: LinkStartResponse,
  stopped: AbortSignal,
): Promise<Approved | null> {
  const expiry = Date.parse(expiresAt);
  // Over before it began, by a clock that runs ahead: then only the service knows when the code ends.
  const endsAt = expiry > Date.now() ? expiry : Number.POSITIVE_INFINITY;
  for (;;) {
    await pause(CLAIM_MS, stopped);
    if (stopped.aborted) return null;
    try {
      const answer = await api.links.claim(linkId, claim);
      if (answer.status === "linked") return answer;
    } catch (error) {
      if (error instanceof ApiError && error.status === 404) return null;
    }
    if (Date.now() >= endsAt) return null;
  }
}

async function signIn({ auth, sealed }: Approved, own: KeyPair, linkId: string) {
  try {
    await useAuthStore
      .getState()
      .linked(auth, async () => restoreEncryptionFrom(openLink(sealed, own, linkId)));
  } catch (error) {
    // Without its keys the computer is signed in all the same, and the key gate asks for them.
    if (useAuthStore.getState().status !== "signedIn") throw error;
  }
}

function pause(milliseconds: number, stopped: AbortSignal) {
  return new Promise<void>((resolve) => {
    const end = () => {
      clearTimeout(timer);
      stopped.removeEventListener("abort", end);
      resolve();
    };
    const timer = setTimeout(end, milliseconds);
    stopped.addEventListener("abort", end);
  });
}
