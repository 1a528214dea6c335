import { useCallback, useEffect, useState } from "react";
import { notifications } from "../../platform/notifications";
import { registerForPush } from "../registration";

type PagePermission = "granted" | "denied" | "default" | "unsupported";

/** What a browser allows. Null until it has answered. */
export function usePagePermission() {
  const [permission, setPermission] = useState<PagePermission | null>(null);
  const [isAsking, setAsking] = useState(false);
  const read = useCallback(
    () => readPermission().then(setPermission, () => setPermission("unsupported")),
    [],
  );
  useEffect(() => void read(), [read]);

  const turnOn = async () => {
    setAsking(true);
    try {
      const answer = await notifications.askPermission();
      if (answer?.granted) await registerForPush();
    } finally {
      setAsking(false);
      await read();
    }
  };
  return { permission, isAsking, turnOn };
}

async function readPermission(): Promise<PagePermission> {
  const answer = await notifications.permission();
  if (!answer) return "unsupported";
  if (answer.granted) return "granted";
  return answer.canAskAgain ? "default" : "denied";
}
