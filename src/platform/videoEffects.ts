import { requireOptionalNativeModule } from "expo";
import type { VideoEffects } from "./videoEffectsContract";

interface EffectsModule {
  isSupported(): boolean;
  addListener(event: "onError", listener: () => void): { remove(): void };
}
/** The library for calls has room for effects, but none of its own. */
type PhoneTrack = MediaStreamTrack & { _setVideoEffects(names: readonly string[]): void };

export const videoEffects: VideoEffects | null = find();

function find(): VideoEffects | null {
  try {
    const native = requireOptionalNativeModule<EffectsModule>("VideoEffects");
    if (!native?.isSupported()) return null;
    return {
      onError(listener) {
        const subscription = native.addListener("onError", listener);
        return () => subscription.remove();
      },
      apply: (camera, effects) => (camera as PhoneTrack)._setVideoEffects(effects),
    };
  } catch {
    return null; // then it isn't offered
  }
}
