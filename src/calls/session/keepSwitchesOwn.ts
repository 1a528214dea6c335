import type { Room } from "livekit-client";

/**
 * The media room may switch off what this person sends, but never on: the library would obey either. Once connected, and
 * before anything is sent.
 */
export function keepSwitchesOwn({ engine, localParticipant }: Room) {
  engine.removeAllListeners("remoteMute");
  engine.on("remoteMute", (trackId, isMuted) => {
    if (isMuted) void localParticipant.trackPublications.get(trackId)?.mute();
  });
}
