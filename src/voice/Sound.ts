import { createStore } from "zustand";
import { keepAwake } from "../platform/keepAwake";
import type { SoundPlayer, SoundSource, SoundState } from "../platform/soundContracts";
import { createSoundPlayer } from "../platform/soundPlayer";

/** Something to listen to. Its player is made at the first tap: it costs memory, and most messages are never played. */
export class Sound {
  readonly state = createStore<SoundState>(() => ({ isPlaying: false, time: 0, length: 0 }));
  /** Lets the screen go dark again. While one only listens nobody touches it, and Android then ends the sound. */
  private letSleep: (() => void) | null = null;
  private made: { source: SoundSource; player: SoundPlayer } | null = null;

  constructor(private readonly intervalMs: number) {}

  get isPlaying(): boolean {
    return this.state.getState().isPlaying;
  }

  play(source: SoundSource, speed: number) {
    this.playerFor(source).play(speed);
  }

  pause() {
    this.made?.player.pause();
  }

  seek(source: SoundSource, seconds: number) {
    this.playerFor(source).seek(seconds);
  }

  setSpeed(speed: number) {
    this.made?.player.setSpeed(speed);
  }

  release() {
    this.made?.player.release();
    this.made = null;
    this.stayAwake(false);
  }

  private stayAwake(isPlaying: boolean) {
    if (isPlaying) this.letSleep ??= keepAwake();
    else {
      this.letSleep?.();
      this.letSleep = null;
    }
  }

  private playerFor(source: SoundSource): SoundPlayer {
    // A file that moves while it is heard, as own ones do once they are sent, is heard to its end.
    if (this.made && (this.isPlaying || this.made.source.uri === source.uri)) return this.made.player;
    this.release();
    const onChange = (state: SoundState) => {
      this.state.setState(state);
      this.stayAwake(state.isPlaying);
    };
    const player = createSoundPlayer(source, { intervalMs: this.intervalMs, onChange });
    this.made = { source, player };
    return player;
  }
}
