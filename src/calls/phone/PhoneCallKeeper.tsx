import { usePathname } from "expo-router";
import { useEffect } from "react";
import { appState } from "../../platform/appState";
import { useCallStore } from "../callStore";
import { setAppOpen } from "./appIsOpen";
import { startOngoingCall, stopOngoingCall } from "./ongoingCall";

/** What the phone does for a call outside of the app's screens. Draws nothing. */
export function PhoneCallKeeper() {
  // The address of every start gives way to the chats first.
  const hasPages = usePathname() !== "/";
  useEffect(() => {
    if (!hasPages) return;
    setAppOpen(true);
    return () => setAppOpen(false);
  }, [hasPages]);

  const isInCall = useCallStore(({ joinedConversationId }) => joinedConversationId !== null);
  useEffect(() => (isInCall ? keepRunning() : undefined), [isInCall]);
  return null;
}

function keepRunning(): () => void {
  let isStarted = false;
  const start = async () => {
    if (!isStarted) isStarted = await startOngoingCall();
  };
  void start();
  const stop = appState.onChange((phase) => {
    if (phase === "active") void start(); // the system refuses it in the background
  });
  return () => {
    stop();
    void stopOngoingCall();
  };
}
