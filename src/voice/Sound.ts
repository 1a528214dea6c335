import { createStore } from "zustand";
import type { SoundPlayer, SoundSource, SoundState } from "../platform/soundContracts";
import { createSoundPlayer } from "../platform/soundPlayer";

/** Something to listen to. Its player is made at the first tap: it costs memory, and most messages are never played. */
export class Sound {
  readonly state = createStore<SoundState>(() => ({ isPlaying: false, time: 0, length: 0 }));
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
  }

  private playerFor(source: SoundSource): SoundPlayer {
    // A file that moves while it is heard, as own ones do once they are sent, is heard to its end.
    if (this.made && (this.isPlaying || this.made.source.uri === source.uri)) return this.made.player;
    this.release();
    const onChange = (state: SoundState) => this.state.setState(state);
    const player = createSoundPlayer(source, { intervalMs: this.intervalMs, onChange });
    this.made = { source, player };
    return player;
  }
}
