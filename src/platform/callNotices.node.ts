import { appState } from "./appState";
import type { CallNotices, RingButton, RingNotice } from "./callNoticeContract";

/** For tests: the phone's side. It keeps to what Android does with the same calls. */
export const callPhone = {
  /** Notifications are switched on. */
  isAllowed: true,
  ringing: new Map<string, RingNotice>(),
  /** How often it began to ring. */
  rings: 0,
  isKeptRunning: false,
  listener: null as ((button: RingButton, data: unknown) => Promise<void>) | null,

  async press(id: string, button: RingButton) {
    const { data } = this.ringing.get(id)!;
    this.ringing.delete(id);
    await this.listener?.(button, { ...data });
  },
};

export const callNotices: CallNotices | null = {
  onButton(listener) {
    callPhone.listener = listener;
  },
  async ring(id, notice) {
    if (!callPhone.isAllowed) return false;
    callPhone.ringing.set(id, notice);
    callPhone.rings++;
    return true;
  },
  ringing: async () => [...callPhone.ringing.keys()],
  async stopRinging(id) {
    callPhone.ringing.delete(id);
  },
  async startOngoing() {
    await new Promise(setImmediate); // what may be used is asked first
    callPhone.isKeptRunning ||= appState.current() === "active";
    return callPhone.isKeptRunning;
  },
  async stopOngoing() {
    callPhone.isKeptRunning = false;
  },
};
