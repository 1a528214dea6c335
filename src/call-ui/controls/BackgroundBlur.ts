/*
 * Keeps one effect on whatever picture the camera sends at the moment. A toggle attaches or
 * detaches the room's events and then syncs, which looks up the current picture and blurs it if
 * that hasn't been done. An error from the effects, a failed attempt or the end of the call leads
 * to the same stop, which clears the picture and turns the switch off.
 */
import { type LocalVideoTrack, type Room, RoomEvent, Track, TrackEvent } from "livekit-client";
import type { VideoEffects } from "../../platform/videoEffectsContract";

const BLUR = "tolvex-blur";

/** Blurs what is behind somebody, on each picture that their camera sends into a call. */
export class BackgroundBlur {
  private isOn = false;
  /**
   * The track whose restarts are heard; null while the blur is off or no camera is published.
   */
  private camera: LocalVideoTrack | null = null;
  /** The picture that is blurred now. */
  private blurred: MediaStreamTrack | null = null;
  private stopHearingErrors: (() => void) | null = null;
  private readonly listeners = new Set<() => void>();

  constructor(
    private readonly room: Room,
    private readonly effects: VideoEffects,
  ) {}

  readonly read = () => this.isOn;
  readonly toggle = () => this.turn(!this.isOn);
  readonly subscribe = (listener: () => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  private turn(isOn: boolean) {
    // Stopping twice does nothing the second time.
    if (isOn === this.isOn) return;
    this.isOn = isOn;
    // Both are arrow fields, so they keep their object when passed on, and "off" gets the very
    // function that "on" got.
    const { room, sync, stop } = this;
    const listen = isOn ? "on" : "off";
    room[listen](RoomEvent.LocalTrackPublished, sync);
    room[listen](RoomEvent.LocalTrackUnpublished, sync);
    room[listen](RoomEvent.TrackUnmuted, sync);
    room[listen](RoomEvent.Disconnected, stop);
    this.stopHearingErrors?.();
    this.stopHearingErrors = isOn ? this.effects.onError(stop) : null;
    sync();
    for (const listener of this.listeners) listener();
  }

  /** A flip or a new start gives the camera another picture. */
  private readonly sync = () => {
    const picture = this.currentPicture();
    try {
      if (this.isOn && picture && picture !== this.blurred) {
        this.effects.apply(picture, [BLUR]);
        this.blurred = picture;
      }
      if (!this.isOn) this.clear();
    } catch {
      this.stop();
    }
  };

  private readonly stop = () => {
    try {
      this.clear();
    } catch {
      // It goes with the picture.
    }
    this.turn(false);
  };

  private clear() {
    const { blurred } = this;
    // Forgotten before the call that may throw: turning off syncs and clears again, and must then
    // find nothing.
    this.blurred = null;
    if (blurred?.readyState === "live") this.effects.apply(blurred, []);
  }

  private currentPicture(): MediaStreamTrack | null {
    const track = this.room.localParticipant.getTrackPublication(Track.Source.Camera)?.track;
    // Off counts as no camera, so the branch below also drops the restart listener.
    const camera = this.isOn && track ? (track as LocalVideoTrack) : null;
    if (camera !== this.camera) {
      this.camera?.off(TrackEvent.Restarted, this.sync);
      camera?.on(TrackEvent.Restarted, this.sync);
      this.camera = camera;
    }
    const picture = camera?.mediaStreamTrack;
    return picture?.readyState === "live" ? picture : null;
  }
}
