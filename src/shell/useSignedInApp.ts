import { useEffect, useState } from "react";
import { useAuthStore } from "../auth/authStore";
import { openChatsFirst } from "./chatsFirst";

export type SignedInApp = typeof import("./signedInApp").signedInApp;

/** A start without an account only has to finish an earlier sign-out. Its first page comes before that. */
const FIRST_PAGE_MS = 1000;

interface FollowedAccount {
  /** Null until the first engine has started since the app runs. */
  account: SignedInApp | null;
  /** The chats may be seen already, though nothing can be done with them yet. */
  isReadable: boolean;
}

/** Follows sign-ins and sign-outs. */
export function useSignedInApp(isDatabaseOpen: boolean): FollowedAccount {
  const status = useAuthStore((auth) => auth.status);
  const token = useAuthStore((auth) => auth.token);
  const meId = useAuthStore((auth) => auth.me?.id);
  const [started, setStarted] = useState<SignedInApp | null>(null);
  const [isReadable, setReadable] = useState(false);
  const [failure, setFailure] = useState<{ error: unknown } | null>(null);

  // biome-ignore lint/correctness/useExhaustiveDependencies: what changes here is the account; `started` only grows
  useEffect(() => {
    if (!isDatabaseOpen || status === "loading") return;
    let isOver = false;
    let stop: (() => void) | null = null;

    async function follow() {
      const drawing = started ? null : openChatsFirst();
      if (drawing) {
        setReadable(true);
        await drawing;
      }
      const { signedInApp } = await import("./signedInApp");
      if (isOver) return;
      stop = signedInApp.follow();
      if (stop) setStarted(signedInApp);
    }

    const isFirstPage = !token && !started;
    const timer = setTimeout(
      () => follow().catch((error) => setFailure({ error })),
      isFirstPage ? FIRST_PAGE_MS : 0,
    );
    return () => {
      isOver = true;
      setReadable(false);
      clearTimeout(timer);
      stop?.();
    };
  }, [isDatabaseOpen, status, token, meId]);

  if (failure) throw failure.error;
  return { account: started, isReadable };
}
