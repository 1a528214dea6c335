import { create } from "zustand";
import { type AccountInUse, accountInUse } from "../foundation/accountInUse";
import { activeSlot } from "../foundation/accountSlots";
import { ApiError, setApiToken } from "../foundation/api";
import { api } from "../foundation/endpoints";
import { errorMessage } from "../foundation/errorMessage";
import { msg } from "../foundation/i18n";
import { inOrder } from "../foundation/inOrder";
import { ourAnswer } from "../foundation/ourAnswer";
import { apiUrl, loadApiUrl } from "../foundation/serverAddress";
import { within } from "../foundation/within";
import type { AuthResponse, LoginRequest, Me, RegisterRequest } from "../model/account";
import { tell } from "../ui/ask";
import { leaveService, settleLeavings } from "./accounts/leaving";
import { runningServices } from "./accounts/runningServices";
import { getDeviceInfo } from "./deviceInfo";
import { answerPasskeyChallenge } from "./passkeys/passkeys";
import { requestAccount } from "./signIn/requestAccount";
import { clearPersisted, persist, readSignIn, storeUser } from "./storedSignIn";

/** Whether this phone is signed in to the service, and as whom. */
export interface AuthState {
  /** "loading" until the stored sign-in was read. */
  status: "loading" | "signedIn" | "signedOut";
  /** In "signedIn" these three are set, else they are null. */
  token: string | null;
  /** What the service calls this device. */
  deviceId: string | null;
  me: Me | null;
  /** Signed out only because the stored sign-in could not be read; the next start may read it. See `mustWipe`. */
  keepsData: boolean;

  /** At each start, and again when the person wants another try at a sign-in that could not be read. Never fails. */
  hydrate(): Promise<void>;
  register(fields: Omit<RegisterRequest, "device">): Promise<void>;
  login(fields: Omit<LoginRequest, "device">): Promise<void>;
  /** False when the user backed out of the prompt. */
  loginWithPasskey(): Promise<boolean>;
  /**
   * A sign-in that another device approved. `finish` already runs with its token, but nothing else starts before it
   * has ended; when it fails, the sign-in stands all the same.
   */
  linked(answer: AuthResponse, finish: () => Promise<void>): Promise<void>;
  /** Fails only when the stored sign-in cannot be deleted; the user is then still signed in. */
  logout(): Promise<void>;
  /** Asks the service for the user's own record. Signs out when it refuses the token, else never fails. */
  refreshMe(): Promise<void>;
  setMe(me: Me): void;
}

/** A service that does not answer holds a sign-out back no longer than this. */
const LEAVE_MS = 8000;

/** So that what is stored and what the app shows never belong to two people. */
const inTurn = inOrder();

const SIGNED_OUT = { status: "signedOut", token: null, deviceId: null, me: null, keepsData: false } as const;

export const useAuthStore = create<AuthState>()((set, get) => {
  /** The token of whoever signs out themselves. The service may refuse it before its answer to that is here. */
  let leavingWith: string | null = null;

  /** The common end of every sign-in: stored before anything reacts to it. */
  async function signIn(request: () => Promise<AuthResponse>) {
    const account = accountInUse();
    const server = apiUrl();
    const answer = ourAnswer(await request(), "token");
    void settleLeavings(); // before this sign-in shares anything, or it would end, too
    await inTurn(async () => {
      // The page behind may have led to another server meanwhile, and the token is none of its business.
      if (!account.isCurrent() || apiUrl() !== server) throw new Error(msg("Something went wrong"));
      await persist(answer, account.slot);
      if (!account.isCurrent()) return; // it waits in its own account for the next change
      setApiToken(answer.token);
      set(signedIn(answer));
    });
  }

  /**
   * Deletes what is stored under the account that `token` belonged to, even when another one is in use by now.
   * `reason` is for somebody who hasn't asked for it.
   */
  function endSignIn({ slot, isCurrent }: AccountInUse, token: string | null, reason?: ApiError) {
    return inTurn(async () => {
      // Ended already, and maybe somebody else has signed in.
      if (!token || get().token !== token) return;
      await clearPersisted(slot);
      if (!isCurrent()) return;
      showSignedOut();
      if (reason && token !== leavingWith) void tell(errorMessage(reason));
    });
  }

  function showSignedOut() {
    setApiToken(null);
    set(SIGNED_OUT);
  }

  return {
    ...SIGNED_OUT,
    status: "loading",

    async hydrate() {
      await loadApiUrl();
      const stored = await readSignIn(activeSlot());
      if (stored.state === "present") {
        setApiToken(stored.token);
        set(signedIn({ ...stored, user: stored.me }));
        void get().refreshMe();
      } else {
        setApiToken(null);
        set({ ...SIGNED_OUT, keepsData: stored.state === "unreadable" });
      }
    },

    register: (fields) => signIn(() => requestAccount({ ...fields, device: getDeviceInfo() })),
    login: (fields) => signIn(() => api.auth.login({ ...fields, device: getDeviceInfo() })),

    async loginWithPasskey() {
      const { challengeId, options } = ourAnswer(await api.auth.passkeyOptions(), "options");
      const credential = await answerPasskeyChallenge(options);
      if (!credential) return false;
      await signIn(() => api.auth.passkey({ challengeId, credential, device: getDeviceInfo() }));
      return true;
    },

    async linked(answer, finish) {
      setApiToken(answer.token);
      set({ token: answer.token, deviceId: answer.deviceId, me: answer.user });
      const account = accountInUse();
      const failure = await finish().then(
        () => null,
        (error: unknown) => ({ error }),
      );
      await inTurn(async () => {
        if (!account.isCurrent()) return;
        try {
          await persist(answer, account.slot);
        } catch (error) {
          if (account.isCurrent()) showSignedOut();
          throw error;
        }
        if (account.isCurrent()) set({ status: "signedIn", keepsData: false });
      });
      if (failure) throw failure.error;
    },

    async logout() {
      const account = accountInUse();
      const { token, me } = get();
      leavingWith = token;
      if (token) await within(LEAVE_MS, leave(token, me));
      await endSignIn(account, token);
    },

    async refreshMe() {
      const account = accountInUse();
      const { token, me: known } = get();
      try {
        const me = ourAnswer(await api.me.get(), "id");
        // Something in between mixed up its answers. Taken for another sign-in, it would cost this account its chats.
        if (me.id !== known?.id) return;
        // Something changed while the answer was on its way: it may be from before that.
        if (account.isCurrent() && get().me !== known) return await get().refreshMe();
        await inTurn(async () => {
          if (!account.isCurrent()) return;
          await storeUser(me, account.slot);
          if (account.isCurrent()) set({ me });
        });
      } catch (error) {
        const isRefused = error instanceof ApiError && error.isAuthError;
        if (isRefused) await endSignIn(account, token, error).catch(() => {}); // the next check tries again
      }
    },

    setMe(me) {
      set({ me });
      const account = accountInUse();
      inTurn(async () => {
        if (account.isCurrent()) await storeUser(me, account.slot);
      }).catch(() => {}); // the next answer of the service is stored again
    },
  };
});

function signedIn({ token, deviceId, user }: AuthResponse) {
  return { status: "signedIn", token, deviceId, me: user, keepsData: false } as const;
}

async function leave(token: string, me: Me | null) {
  const { stopSharing, backUpKeys, leaveCall } = runningServices();
  const leaving = { server: apiUrl(), chats: me ? stopSharing(me.id) : [], signsOut: true };
  const savingKeys = backUpKeys().catch(backUpKeys); // once this has ended, they are deleted here
  await leaveService(token, leaving, Promise.allSettled([savingKeys, leaveCall()]));
}
