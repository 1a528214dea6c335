import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import type { PickedMedia } from "../../media-pipeline/pickedMedia";
import { dropTemp } from "../../media-pipeline/staging";
import type { RecordedVideo, VideoNoteCameraHandle } from "../../platform/contracts";
import { toast } from "../../ui/toast";
import { silence } from "../../voice/silence";

export type NotePhase =
  | { name: "live" }
  | { name: "recording"; since: number }
  | { name: "review" | "sending"; video: RecordedVideo; durationMs: number }
  | { name: "sent" };

interface NoteSending {
  prepare(video: RecordedVideo, durationMs: number): Promise<PickedMedia>;
  /** Takes the file over, or fails and leaves it where it was. */
  send(item: PickedMedia): void;
}

/** Cameras lose what is stopped sooner. */
const EARLIEST_STOP_MS = 600;
const SHORTEST_MS = 800;

/** Films a video message, and leaves no file behind that is not sent. */
export class NoteRecorder {
  private phase: NotePhase = { name: "live" };
  private camera: VideoNoteCameraHandle | null = null;
  private hasLeft = false;

  constructor(
    private readonly maxSeconds: number,
    private readonly sending: NoteSending,
    private readonly onPhase: (phase: NotePhase) => void,
  ) {}

  async record(camera: VideoNoteCameraHandle) {
    if (this.phase.name !== "live") return;
    const since = Date.now();
    this.camera = camera;
    this.show({ name: "recording", since });
    silence();
    try {
      const video = await camera.record(this.maxSeconds);
      const durationMs = Math.min(Date.now() - since, 1000 * this.maxSeconds);
      if (video && durationMs >= SHORTEST_MS && !this.hasLeft) {
        return this.show({ name: "review", video, durationMs });
      }
      if (video) dropTemp(video.uri);
      if (!this.hasLeft) toast(t("Too short: hold a little longer"));
    } catch (error) {
      const problem = t("Could not record the video message");
      if (!this.hasLeft) toast(`${problem}: ${errorMessage(error)}`, "error");
    }
    this.show({ name: "live" });
  }

  stop() {
    const { phase } = this;
    if (phase.name !== "recording") return;
    const stop = () => this.phase === phase && this.camera?.stop();
    setTimeout(stop, Math.max(0, phase.since + EARLIEST_STOP_MS - Date.now()));
  }

  /** The camera can't go on: the person looks at something else. */
  interrupt() {
    if (this.phase.name === "recording") this.camera?.stop();
  }

  retake() {
    if (this.phase.name !== "review") return;
    dropTemp(this.phase.video.uri);
    this.show({ name: "live" });
  }

  async send() {
    const clip = this.phase;
    if (clip.name !== "review") return;
    this.show({ ...clip, name: "sending" });
    let item: PickedMedia | null = null;
    try {
      item = await this.sending.prepare(clip.video, clip.durationMs);
      if (!this.hasLeft) {
        this.sending.send(item);
        return this.show({ name: "sent" });
      }
    } catch (error) {
      if (!this.hasLeft) {
        toast(errorMessage(error), "error");
        this.show(clip);
      }
    }
    if (item?.thumbUri) dropTemp(item.thumbUri);
  }

  /** Answers whether something was sent. */
  leave(): boolean {
    this.hasLeft = true;
    this.camera?.stop();
    if (this.phase.name === "review" || this.phase.name === "sending") dropTemp(this.phase.video.uri);
    return this.phase.name === "sent";
  }

  private show(phase: NotePhase) {
    this.phase = phase;
    this.onPhase(phase);
  }
}
