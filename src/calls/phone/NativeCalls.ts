import { t } from "../../foundation/i18n";
import type { CallState } from "../../model/callState";
import type { CallKind } from "../../model/enumerations";
import { LIMITS } from "../../model/limits";
import type { CallScreen, CallScreenEvents, EndReason } from "../../platform/callScreenContract";
import type { IncomingRing } from "./IncomingRing";
import { ringUntil } from "./ringUntil";

export interface NativeCallActions {
  joinCall(conversationId: string, kind: CallKind): Promise<void>;
  declineCall(conversationId: string, callId: string, ringId: string): Promise<void>;
  hangUp(conversationId: string): Promise<void>;
  setMuted(conversationId: string, isMuted: boolean): void;
}

interface NativeRing {
  ring: string;
  callId: string;
  conversationId: string;
  kind: CallKind;
  answered: boolean;
  ended: boolean;
  muted: boolean;
  /** Nobody may come to end it: the phone would ring for ever. */
  timer?: ReturnType<typeof setTimeout>;
}

/** What the app knows of the phone's own call screen. Without one it is never available, and nothing happens. */
export class NativeCalls implements CallScreenEvents {
  available = false;
  /** The last set-up led the person to the phone's settings. */
  openedAccountSettings = false;
  private pending: Promise<boolean> | null = null;
  private isListening = false;
  /** By the ring's id in small letters. They stay: a late push must not ring again for a call that is over. */
  private readonly known = new Map<string, NativeRing>();
  /** When each call was over here. The push that tells so can overtake the one that rings. */
  private readonly endedAt = new Map<string, number>();
  private readonly listeners = new Set<() => void>();

  constructor(
    private readonly screen: CallScreen | null,
    private readonly appName: string,
    private readonly actions: NativeCallActions,
    private readonly now = Date.now,
  ) {}

  subscribe(listener: () => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  /** Whether the screen can be used. Only one set-up runs at a time. */
  setup(asks = false): Promise<boolean> {
    if (this.pending) return this.pending;
    return this.available ? Promise.resolve(true) : this.run(asks);
  }

  /** The person may have changed it in the phone's settings. */
  async refresh(): Promise<boolean> {
    while (this.pending) await this.pending;
    return this.run(false);
  }

  isShowing(callId: string): boolean {
    return this.ringsOf(callId).some(({ ended }) => !ended);
  }

  isRinging(callId: string): boolean {
    return this.ringsOf(callId).some(({ answered, ended }) => !answered && !ended);
  }

  /** `rungAt` is when it began to ring, wherever that was. */
  reportIncoming(ring: IncomingRing, rungAt?: string) {
    const { callId, ringId = callId, kind, callerName, conversationName } = ring;
    if (!this.available || !this.screen || this.known.has(ringId.toLowerCase())) return;
    // A later ring of the same call is another one.
    const endedAt = this.endedAt.get(callId.toLowerCase());
    if (endedAt !== undefined && !(rungAt && Date.parse(rungAt) > endedAt)) return;
    const record = this.add(ring);
    const left = ringUntil(rungAt, this.now()) - this.now();
    record.timer = setTimeout(() => this.expire(record), left);
    const handle = `${this.appName} ${kind} call`;
    const caller = conversationName ? `${callerName} · ${conversationName}` : callerName;
    this.screen.showIncoming(ringId, handle, caller, kind === "video");
    this.changed();
  }

  answeredInApp(callId: string) {
    for (const record of this.openRingsOf(callId)) {
      if (record.answered) continue;
      this.markAnswered(record);
      this.screen?.answer(record.ring);
    }
  }

  reportActive(callId: string) {
    for (const record of this.openRingsOf(callId)) {
      this.markAnswered(record);
      this.screen?.setActive(record.ring);
    }
  }

  reportMuted(callId: string, isMuted: boolean) {
    for (const record of this.openRingsOf(callId)) {
      if (record.muted === isMuted) continue;
      record.muted = isMuted;
      this.screen?.setMuted(record.ring, isMuted);
    }
  }

  isMuted(callId: string): boolean {
    return this.openRingsOf(callId).some(({ muted }) => muted);
  }

  /** "local": it was ended in the app. */
  reportEnded(callId: string, reason: EndReason | "local") {
    this.endedAt.set(callId.toLowerCase(), this.now());
    const open = this.openRingsOf(callId);
    for (const record of open) this.endRing(record, reason);
    if (open.length > 0) this.changed();
  }

  /** Ends what rings here and nowhere else any more. Without a fresh snapshot, an unknown call may still come. */
  endNotRinging(calls: readonly CallState[], { meId, snapshot }: { meId: string; snapshot: boolean }) {
    let hasEnded = false;
    for (const record of this.known.values()) {
      if (record.answered || record.ended) continue;
      const call = calls.find(({ callId }) => isSame(callId, record.callId));
      if (call ? call.ringing.includes(meId) : !snapshot) continue;
      this.endRing(record, call ? this.reasonOf(call, meId) : "unanswered");
      hasEnded = true;
    }
    if (hasEnded) this.changed();
  }

  async replayInitialEvents() {
    await this.screen?.replay(this).catch(() => {}); // then nothing was missed that could be known
  }

  // What the person does there

  onAnswer(ringId: string) {
    const record = this.known.get(ringId.toLowerCase());
    if (!record || record.ended || record.answered) return;
    this.markAnswered(record);
    this.changed();
    this.screen?.bringToFront();
    this.actions.joinCall(record.conversationId, record.kind).then(
      () => this.screen?.setActive(record.ring),
      () => this.reportEnded(record.callId, "failed"),
    );
  }

  /** Also comes back for what the app ended itself. */
  onEnd(ringId: string) {
    const record = this.known.get(ringId.toLowerCase());
    if (!record || record.ended) return;
    const { answered, conversationId, callId, ring } = record;
    this.markEnded(record);
    this.changed();
    const telling = answered
      ? this.actions.hangUp(conversationId)
      : this.actions.declineCall(conversationId, callId, ring);
    telling.catch(() => {}); // the call ends for the service as well, a little later
  }

  onMuted(ringId: string, isMuted: boolean) {
    const record = this.known.get(ringId.toLowerCase());
    if (!record || record.ended || record.muted === isMuted) return;
    record.muted = isMuted;
    this.actions.setMuted(record.conversationId, isMuted);
  }

  onDisplayed(ringId: string, error: "exists" | "failed" | null) {
    const record = this.known.get(ringId.toLowerCase());
    if (error === "failed") {
      clearTimeout(record?.timer);
      this.known.delete(ringId.toLowerCase());
      this.changed();
    } else if (!record || record.ended) {
      // Over before its screen came up, or of an app that has ended since: nobody could say which chat it is.
      this.screen?.reportEnd(ringId, "remote");
    }
  }

  private run(asks: boolean): Promise<boolean> {
    this.pending = this.register(asks).finally(() => {
      this.pending = null;
    });
    return this.pending;
  }

  private async register(asks: boolean): Promise<boolean> {
    const { screen } = this;
    if (!screen) return false;
    try {
      const isReady = await screen.isReady();
      if (asks || (isReady && !this.isListening)) {
        this.openedAccountSettings = false;
        this.openedAccountSettings = await screen.setup({
          title: t("Calls permission"),
          description: t("{appName} needs to be a calling app so calls from friends ring like phone calls.", {
            appName: this.appName,
          }),
          cancel: t("Not now"),
          ok: "OK",
        });
        this.listen();
        this.available = await screen.isReady();
      } else {
        this.available = isReady;
      }
    } catch {
      this.available = false; // the app's own notice rings instead
    }
    return this.available;
  }

  private listen() {
    if (this.isListening) return;
    this.isListening = true;
    this.screen?.listen(this);
  }

  private add({ callId, ringId = callId, conversationId, kind }: IncomingRing): NativeRing {
    const record = {
      ...{ ring: ringId, callId, conversationId, kind },
      ...{ answered: false, ended: false, muted: false },
    };
    this.known.set(ringId.toLowerCase(), record);
    return record;
  }

  private expire(record: NativeRing) {
    if (record.answered || record.ended) return;
    this.endRing(record, "unanswered");
    this.changed();
  }

  private endRing(record: NativeRing, reason: EndReason | "local") {
    this.markEnded(record); // first: the phone tells of it, too
    if (reason === "local") this.screen?.end(record.ring);
    else this.screen?.reportEnd(record.ring, reason);
  }

  private markAnswered(record: NativeRing) {
    record.answered = true;
    clearTimeout(record.timer);
  }

  private markEnded(record: NativeRing) {
    record.ended = true;
    clearTimeout(record.timer);
  }

  private reasonOf({ participants, rungAt, startedAt }: CallState, meId: string): EndReason {
    if (participants.includes(meId)) return "answeredElsewhere";
    const isOver = Date.parse(rungAt?.[meId] ?? startedAt) + LIMITS.CALL_RING_TIMEOUT_MS <= this.now();
    return isOver ? "unanswered" : "declinedElsewhere";
  }

  private ringsOf(callId: string): NativeRing[] {
    return [...this.known.values()].filter((record) => isSame(record.callId, callId));
  }

  private openRingsOf(callId: string): NativeRing[] {
    return this.ringsOf(callId).filter(({ ended }) => !ended);
  }

  private changed() {
    for (const tell of this.listeners) tell();
  }
}

/** The phone writes ids in its own way. */
function isSame(one: string, other: string): boolean {
  return one.toLowerCase() === other.toLowerCase();
}
