import { useEffect } from "react";
import { appState } from "../../platform/appState";
import { useCallStore } from "../callStore";
import { startCallService, stopCallService } from "./callService";

/** Keeps the app running while a call goes on behind other apps. Draws nothing. */
export function CallServiceKeeper() {
  const isInCall = useCallStore(({ joinedConversationId }) => joinedConversationId !== null);
  useEffect(() => (isInCall ? keepRunning() : undefined), [isInCall]);
  return null;
}

function keepRunning(): () => void {
  let isStarted = false;
  const start = async () => {
    if (!isStarted) isStarted = await startCallService();
  };
  void start();
  const stop = appState.onChange((phase) => {
    if (phase === "active") void start(); // the system refuses it in the background
  });
  return () => {
    stop();
    void stopCallService();
  };
}
