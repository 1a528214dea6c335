import { useEffect } from "react";
import { screenReader } from "../platform/screenReader";
import { useIsWindowOpen } from "./layers";
import { ToastPill } from "./ToastPill";
import { useToastStore } from "./toast";

/** Once, at the root. */
export function Toaster() {
  const message = useToastStore((toast) => toast.message);
  useEffect(() => {
    if (message) screenReader.announce(message);
  }, [message]);
  useEffect(() => useToastStore.getState().hide, []);
  // Sheets and questions would hide it, so they draw it themselves.
  return useIsWindowOpen() ? null : <ToastPill />;
}
