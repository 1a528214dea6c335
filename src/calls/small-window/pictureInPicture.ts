import { useEffect, useEffectEvent, useSyncExternalStore } from "react";
import { t } from "../../foundation/i18n";
import { appState } from "../../platform/appState";
import { smallWindow } from "../../platform/smallWindow";
import { pipArmed, type Size } from "./pipRules";

interface Settings extends Size {
  enabled: boolean;
  muted: boolean;
}

const OFF: Settings = { enabled: false, width: 0, height: 0, muted: false };
/** The system is still on its way back from its question when it has the answer. */
const RELEASE_AFTER_MS = 800;
/** The second tap of a double one comes within this time, says Android. */
const DOUBLE_TAP_MS = 300;

let wanted: Settings | null = null;
let holds = 0;

export function setPictureInPicture(settings: Settings) {
  wanted = settings;
  send();
}

function send() {
  if (!wanted) return;
  const labels = { microphone: t(wanted.muted ? "Unmute" : "Mute"), hangUp: t("End call") };
  smallWindow?.prepare({ ...wanted, enabled: wanted.enabled && holds === 0, labels });
}

/** Keeps the window from opening. Answers how to let it, which works once. */
export function holdPictureInPicture(): () => void {
  holds++;
  send();
  let isHeld = true;
  return () => {
    if (!isHeld) return;
    isHeld = false;
    holds--;
    send();
  };
}

/** For whatever makes the system ask something: to answer is not to leave the app. */
export async function heldForPrompt<Result>(prompt: () => Promise<Result>): Promise<Result> {
  const release = holdPictureInPicture();
  try {
    return await prompt();
  } finally {
    setTimeout(release, RELEASE_AFTER_MS);
  }
}

export function useInPictureInPicture(): boolean {
  return useSyncExternalStore(onWindowChange, isInPictureInPicture);
}

const onWindowChange = (listener: () => void) => smallWindow?.onChange(listener) ?? (() => {});
const isInPictureInPicture = () => smallWindow?.isOpen() ?? false;

type WindowAction = "microphone" | "mute" | "hangUp";

export function usePictureInPictureActions(onAction: (action: WindowAction) => void) {
  const answer = useEffectEvent(onAction);
  useEffect(() => onWindowAction((action) => answer(action)), []);
}

/** One button mutes and unmutes. Whoever taps it twice, as people do to enlarge the window, is muted. */
export function onWindowAction(listener: (action: WindowAction) => void): (() => void) | undefined {
  let lastAt = Number.NEGATIVE_INFINITY;
  return smallWindow?.onAction((action) => {
    const isSecondTap = Date.now() - lastAt < DOUBLE_TAP_MS;
    lastAt = Date.now();
    listener(action === "microphone" && isSecondTap ? "mute" : action);
  });
}

/** Left without the window, or with that closed. The call goes on. */
export function useAppOutOfSight(onHide: () => void) {
  const hide = useEffectEvent(onHide);
  useEffect(() => smallWindow?.onChange((isUnseen) => isUnseen && hide()), []);
}

interface Call {
  connected: boolean;
  isVideo: boolean;
  /** Null while there is nothing to see. */
  aspect: Size | null;
  muted: boolean;
  onCallScreen: boolean;
}

/** Keeps the window ready for this call, and takes it away with it. */
export function usePictureInPictureArming({ connected, isVideo, aspect, muted, onCallScreen }: Call) {
  const appActive = useSyncExternalStore(appState.onChange, () => appState.current() === "active");
  const { width, height } = aspect ?? OFF;
  const enabled = pipArmed({
    android: smallWindow !== null,
    hasVideo: aspect !== null,
    everyLeave: smallWindow?.opensAtEachLeave ?? false,
    ...{ connected, isVideo, appActive, onCallScreen },
  });
  useEffect(() => {
    if (isVideo) setPictureInPicture({ enabled, width, height, muted });
  }, [isVideo, enabled, width, height, muted]);
  useEffect(
    () => () => {
      setPictureInPicture(OFF);
      if (isInPictureInPicture()) smallWindow?.leave();
    },
    [],
  );
}
