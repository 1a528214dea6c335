/*
 * Builds the encrypted media room of a call, installs its keys as they come and tells how far the
 * encryption reaches. Control passes through three hooks: one makes the room and its crypto once
 * the call is agreed to be sealed, the next puts the call's key into that crypto, and the last
 * asks the crypto after room events what is covered. Failures in all three go to one handler,
 * which sets the error for people. The room is given out once a first key is installed; a call
 * that isn't sealed gets null.
 */
import { Room, RoomEvent, type RoomOptions } from "livekit-client";
import { useEffect, useEffectEvent, useState } from "react";
import { useAuthStore } from "../../auth/authStore";
import { useE2eeStore } from "../../crypto/e2eeStore";
import { db } from "../../db/connection";
import { recordCrash } from "../../foundation/crashReports";
import { msg, t } from "../../foundation/i18n";
import { isLinkCall } from "../../links/linkCallId";
import { firstNameOf } from "../../people/names";
import { notEncryptedUntil } from "../../people/notEncryptedUntil";
import type { AgreedCall } from "../agreedCall";
import type { CallEmoji } from "../keys/callEmoji";
import { keySlot } from "../keys/callKey";
import { callKey, useCallKeyStore } from "../keys/callKeyStore";
import { SETUP_ERROR } from "../keys/lacksKeys";
import { createMediaCrypto } from "../media/createMediaCrypto";
import type { MediaCrypto } from "../media/mediaCryptoContract";

export interface CallSecurity {
  /** "unknown" until it is sure; then it stays for the whole call. */
  mode: "e2ee" | "plain" | "unknown";
  /** Who keeps the call from being encrypted. */
  waitingFor: readonly string[];
  /** Of an encrypted call, once its first key is there. */
  room: Room | null;
  /** Nothing in this call can be read by others. */
  secure: boolean;
  /** To compare with the others. */
  emoji: CallEmoji[] | null;
  /** The first person who sends something readable. */
  exposedBy: string | null;
  /** Why there is no call, for people. */
  error: string | null;
}

/**
 * Made together and given up together: the crypto serves this one room.
 */
interface SealedRoom {
  crypto: MediaCrypto;
  room: Room;
}

/**
 * Counted from when waiting begins, and again from zero if the need for setup or a refusal comes
 * and goes.
 */
export const KEY_WAIT_MS = 20_000;
/** The others need a moment to get a new key before somebody speaks under it. */
const KEY_SWITCH_MS = 1500;

const NO_KEY_ERROR = msg("Could not get the key for this encrypted call. Try again.");
const ENCRYPT_ERROR = msg("This phone could not encrypt the call, so it was ended.");

const NOBODY: readonly string[] = [];

const COVERAGE_EVENTS = [
  RoomEvent.Connected,
  RoomEvent.Reconnected,
  RoomEvent.LocalTrackPublished,
  RoomEvent.LocalTrackUnpublished,
  RoomEvent.TrackPublished,
  RoomEvent.TrackUnpublished,
  RoomEvent.TrackSubscribed,
  RoomEvent.TrackUnsubscribed,
  RoomEvent.ParticipantDisconnected,
  RoomEvent.ParticipantEncryptionStatusChanged,
] as const;

/** Sees to it that all of a call is encrypted that has to be. */
export function useCallSecurity(
  conversationId: string,
  { callId, isSealed: seals }: AgreedCall,
  roomOptions: RoomOptions,
): CallSecurity {
  // Keeps the options of the first render. They are a dependency of the effect that makes the
  // room, so a new object on a later render would disconnect the call and build another room.
  const [options] = useState(roomOptions);
  // Null in either means that nothing is agreed yet. The mode is then "unknown", and no room is
  // made.
  const isSure = callId !== null && seals !== null;
  const isSealed = isSure && seals;
  const isLink = isLinkCall(conversationId);
  /** As the service first told it. */
  const told = useCallKeyStore(({ byCall }) => byCall[callId ?? ""]?.e2ee);
  const [error, setError] = useState<string | null>(null);
  const [hasReported, setReported] = useState(false);
  const fail = useEffectEvent((reason: unknown) => {
    if (!hasReported) recordCrash("call", reason, false);
    setReported(true);
    setError(t(ENCRYPT_ERROR));
  });

  const sealed = useSealedRoom(isSealed, options, fail);
  const installed = useInstalledKey(sealed, callId, fail);
  const { secure, exposedBy } = useCoverage(sealed, installed !== null, fail);

  const status = useE2eeStore((state) => state.status);
  const needsSetup = !isLink && (status === "setup" || status === "restore");
  // Nobody hands out keys in a call that the service begins without encryption.
  const isRefused = isSealed && !isLink && told !== undefined && !told?.on;
  const refuse = useEffectEvent(() => {
    const people = {
      meId: useAuthStore.getState().me?.id ?? "",
      firstNameOf: (id: string) => firstNameOf(db, id),
    };
    setError(notEncryptedUntil(told?.waitingFor ?? NOBODY, people) ?? t(ENCRYPT_ERROR));
  });
  const isWaiting = isSealed && !installed;
  // Missing setup and a refusal are told at once, as waiting wouldn't bring a key. Otherwise the
  // timer runs, and an installed key ends it through the cleanup.
  useEffect(() => {
    if (!isWaiting) return;
    if (needsSetup) return setError(t(SETUP_ERROR));
    if (isRefused) return refuse();
    const timer = setTimeout(() => setError(t(NO_KEY_ERROR)), KEY_WAIT_MS);
    return () => clearTimeout(timer);
  }, [isWaiting, needsSetup, isRefused]);

  return {
    mode: isSure ? (isSealed ? "e2ee" : "plain") : "unknown",
    waitingFor: isSealed ? NOBODY : (told?.waitingFor ?? NOBODY),
    room: installed ? (sealed?.room ?? null) : null,
    secure,
    emoji: secure ? (installed?.emoji ?? null) : null,
    exposedBy,
    error,
  };
}

function useSealedRoom(isSealed: boolean, options: RoomOptions, fail: (reason: unknown) => void) {
  const [sealed, setSealed] = useState<SealedRoom | null>(null);
  const onFailure = useEffectEvent(fail);
  useEffect(() => {
    if (!isSealed) return;
    let isOver = false;
    let made: SealedRoom;
    try {
      const crypto = createMediaCrypto();
      const room = new Room({ ...options, encryption: crypto.encryption() });
      crypto.bind(room);
      made = { crypto, room };
    } catch (error) {
      return onFailure(error);
    }
    const { crypto, room } = made;
    // The room is passed on after encryption is switched on. Until then the other two hooks have
    // nothing to work with, so no key is installed and nothing counts as covered.
    room.setE2EEEnabled(true).then(
      () => !isOver && setSealed(made),
      (error) => !isOver && onFailure(error),
    );
    return () => {
      isOver = true;
      setSealed(null);
      // The crypto goes after the room has disconnected, even if that fails, since the room may
      // use it until then.
      room.disconnect().finally(() => crypto.dispose());
    };
  }, [isSealed, options]);
  return sealed;
}

function useInstalledKey(sealed: SealedRoom | null, callId: string | null, fail: (reason: unknown) => void) {
  const known = useCallKeyStore(({ byCall }) => (callId ? byCall[callId]?.key : null)) ?? null;
  const [installed, setInstalled] = useState<{ keyId: string; emoji: CallEmoji[] } | null>(null);
  const [hasFirst, setFirst] = useState(false);
  const onFailure = useEffectEvent(fail);
  const keyId = known?.keyId;

  // Answers the timer of a delayed switch, so that the effect can cancel it, or undefined when
  // there is none.
  const install = useEffectEvent(async ({ crypto }: SealedRoom, isCurrent: () => boolean) => {
    const key = callId ? callKey(callId) : null;
    // The key itself and what the render knows are read separately. Unless their ids agree, the
    // emoji shown could belong to another key than the one installed.
    if (!key || !known || key.keyId !== known.keyId) return undefined;
    const slot = keySlot(key.keyId);
    await crypto.setKey(key.key, slot);
    // Another key or the end of the call may have come during the wait. The slot is filled by
    // then, but nothing switches to it from here.
    if (!isCurrent()) return undefined;
    setInstalled(known);
    // A first key is used at once, as there is none before it. A later one is put into its slot
    // now and used for sending 1.5 seconds after.
    if (hasFirst) return setTimeout(() => crypto.switchTo(slot), KEY_SWITCH_MS);
    setFirst(true);
    crypto.switchTo(slot);
    return undefined;
  });

  useEffect(() => {
    if (!sealed || !callId || !keyId) return;
    let isOver = false;
    let timer: ReturnType<typeof setTimeout> | undefined;
    install(sealed, () => !isOver).then(
      (switching) => {
        timer = switching;
      },
      (error) => !isOver && onFailure(error),
    );
    // If the install is still running, there is no timer to clear yet; isOver then keeps it from
    // starting one.
    return () => {
      isOver = true;
      clearTimeout(timer);
    };
  }, [sealed, callId, keyId]);
  return installed;
}

function useCoverage(sealed: SealedRoom | null, hasKey: boolean, fail: (reason: unknown) => void) {
  const [state, setState] = useState<Pick<CallSecurity, "secure" | "exposedBy">>(NOT_COVERED);
  const onFailure = useEffectEvent(fail);
  useEffect(() => {
    if (!sealed) return setState(NOT_COVERED);
    const { crypto, room } = sealed;
    const check = () => {
      if (crypto.failure) onFailure(crypto.failure);
      // Coverage doesn't count without an installed key, whatever the crypto answers. Who sends
      // something readable is told regardless of the key.
      const next = { secure: hasKey && crypto.covers(room), exposedBy: crypto.plainFrom(room) };
      // Returning the same object spares a render, as these events come often without changing the
      // answer.
      setState((now) => (now.secure === next.secure && now.exposedBy === next.exposedBy ? now : next));
    };
    for (const event of COVERAGE_EVENTS) room.on(event, check);
    const stop = crypto.watch(check);
    // What happened before the listeners were added sends no event any more, so the state is read
    // once here.
    check();
    return () => {
      for (const event of COVERAGE_EVENTS) room.off(event, check);
      stop();
    };
  }, [sealed, hasKey]);
  return state;
}

/**
 * One shared object: setting it again is no change for React.
 */
const NOT_COVERED = { secure: false, exposedBy: null };
