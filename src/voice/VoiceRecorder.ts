import { createStore } from "zustand";
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import { compactWaveform, levelFromDb, slideIntent, slideProgress } from "../foundation/rules/voiceValues";
import { dropTemp } from "../media-pipeline/staging";
import type { Haptics } from "../platform/contracts";
import type { Microphone, Recording } from "../platform/soundContracts";
import { tell } from "../ui/ask";
import { askIfNeeded } from "../ui/prompts";
import { toast } from "../ui/toast";
import { silence } from "./silence";

export interface VoiceNote {
  uri: string;
  durationMs: number;
  waveform: number[];
}

interface RecorderState {
  mode: "idle" | "holding" | "locked" | "review";
  /** No finger holds it. */
  isByTap: boolean;
  elapsedMs: number;
  /** The newest. */
  levels: readonly number[];
  /** How far the finger is on its way, from 0 to 1. */
  slide: { lock: number; cancel: number };
  note: VoiceNote | null;
}

interface RecorderTools {
  microphone: Microphone;
  haptics: Haptics;
  /** Answers whether it went out. Until then, and after a no, the file stays the recorder's. */
  send(note: VoiceNote): Promise<boolean>;
}

/** One recording, from the press on. */
interface Take {
  opening: Promise<Recording | null>;
  levels: number[];
  ticks?: ReturnType<typeof setInterval>;
  locksAtOnce?: true;
}

const SHORTEST_MS = 800;
const TICK_MS = 100;
const LEVELS_SHOWN = 60;

const AT_REST: RecorderState = {
  ...{ mode: "idle", isByTap: false, note: null },
  ...{ elapsedMs: 0, levels: [], slide: { lock: 0, cancel: 0 } },
};

/** Records voice notes, and leaves no file behind that is not sent. */
export class VoiceRecorder {
  readonly state = createStore<RecorderState>(() => AT_REST);
  /** Whoever ends it takes it out: a start that finds another here, or none, has come too late. */
  private take: Take | null = null;
  /** Under review, or about to be. */
  private stopped: Promise<VoiceNote | null> | null = null;
  private lastEnd: Promise<unknown> = Promise.resolve();
  private onItsWay: VoiceNote | null = null;
  private hasLeft = false;

  constructor(private readonly tools: RecorderTools) {}

  async start({ isByTap = false } = {}) {
    if (this.take || this.mode !== "idle") return;
    const take: Take = { opening: Promise.resolve(null), levels: [] };
    this.take = take;
    take.opening = this.open(take);
    const recording = await take.opening;
    if (this.take !== take) return;
    if (!recording) {
      this.take = null;
      return;
    }
    this.state.setState({ ...AT_REST, isByTap, mode: take.locksAtOnce ? "locked" : "holding" });
    this.tools.haptics.play("medium");
    take.ticks = setInterval(() => this.measure(take, recording), TICK_MS);
  }

  slideTo(dx: number, dy: number) {
    if (!this.isHeld) return;
    const intent = slideIntent(dx, dy);
    if (intent === "lock") this.lock();
    else if (intent === "cancel") void this.discard();
    else this.state.setState({ slide: slideProgress(dx, dy) });
  }

  /** Goes on without the finger. */
  lock() {
    if (this.mode === "holding") {
      this.state.setState({ mode: "locked" });
      this.tools.haptics.play("selection");
    } else if (this.take) {
      this.take.locksAtOnce = true;
    }
  }

  /** The finger is gone. */
  release() {
    if (this.isHeld) void this.send();
  }

  /** For those who can't hold. */
  tap() {
    if (this.mode === "holding") void this.send();
    else void this.start({ isByTap: true });
  }

  /** What was said so far, or was listened to. */
  async send() {
    const note = await this.takeNote();
    if (!note) return;
    this.onItsWay = note;
    const isSent = await this.tools.send(note).catch((error) => {
      toast(errorMessage(error), "error");
      return false;
    });
    this.onItsWay = null;
    if (isSent) return;
    if (this.hasLeft || this.take || this.mode !== "idle") dropTemp(note.uri);
    else this.review(Promise.resolve(note));
  }

  async discard() {
    if (this.mode !== "review") this.tools.haptics.play("warning");
    const note = await this.takeNote();
    if (note) dropTemp(note.uri);
  }

  /** The person wants to hear it first, or can't see any more that they are being recorded. */
  async stopForReview() {
    if (this.mode !== "holding" && this.mode !== "locked") return;
    this.state.setState({ mode: "locked" }); // a finger that lifts now sends nothing
    if (this.take) await this.review(this.end(this.take));
  }

  leave() {
    this.hasLeft = true;
    if (this.onItsWay) dropTemp(this.onItsWay.uri); // waits for an answer that nobody can give any more
    void this.takeNote().then((note) => note && dropTemp(note.uri));
  }

  /** Its finger still decides what becomes of it, also while the microphone opens. */
  private get isHeld() {
    return this.take !== null && this.mode !== "locked" && !this.take.locksAtOnce;
  }

  private get mode() {
    return this.state.getState().mode;
  }

  private async open(take: Take): Promise<Recording | null> {
    const { microphone } = this.tools;
    try {
      await this.lastEnd;
      const { granted } = await askIfNeeded(microphone.read, microphone.request);
      if (this.take !== take) return null; // let go while the system asked
      if (granted) silence();
      const recording = granted ? await microphone.record() : null;
      if (!recording) {
        void tell(t("Microphone needed"), t("Allow microphone access to record voice notes."));
      }
      return recording;
    } catch {
      void tell(t("Could not start recording"));
      return null;
    }
  }

  private measure({ levels }: Take, recording: Recording) {
    const { durationMs, level, isOver } = recording.status();
    levels.push(levelFromDb(level));
    this.state.setState({ elapsedMs: durationMs, levels: levels.slice(-LEVELS_SHOWN) });
    // A headset was unplugged, for example: nobody should go on speaking into nothing.
    if (isOver) void this.stopForReview();
  }

  private async review(stopped: Promise<VoiceNote | null>) {
    this.stopped = stopped;
    const note = await stopped;
    if (this.stopped !== stopped) return; // sent or deleted meanwhile
    if (!note) this.stopped = null;
    this.state.setState(note ? { ...AT_REST, mode: "review", note } : AT_REST);
  }

  private takeNote(): Promise<VoiceNote | null> {
    const note = this.stopped ?? (this.take && this.end(this.take));
    this.stopped = null;
    this.state.setState(AT_REST);
    return note ?? Promise.resolve(null);
  }

  private end(take: Take): Promise<VoiceNote | null> {
    this.take = null;
    clearInterval(take.ticks);
    const note = this.finish(take);
    this.lastEnd = note;
    return note;
  }

  private async finish({ opening, levels }: Take): Promise<VoiceNote | null> {
    const recording = await opening;
    if (!recording) return null;
    const durationMs = Math.round(recording.status().durationMs);
    const isLongEnough = durationMs >= SHORTEST_MS;
    try {
      const uri = await recording.stop();
      if (isLongEnough) return { uri, durationMs, waveform: compactWaveform(levels) };
      dropTemp(uri);
    } catch {
      // Phones make no file of a mere moment, and nobody misses it.
      if (isLongEnough && !this.hasLeft) toast(t("Something went wrong"), "error");
    }
    return null;
  }
}
