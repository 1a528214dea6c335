/** What changes the camera's picture before it is sent. */
export interface VideoEffects {
  /** Answers how to stop listening. */
  onError(listener: () => void): () => void;
  /** None of them when the list is empty. */
  apply(camera: MediaStreamTrack, effects: readonly string[]): void;
}
