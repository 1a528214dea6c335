import type { VideoEffects } from "./videoEffectsContract";

export const videoEffects: VideoEffects | null = null;
