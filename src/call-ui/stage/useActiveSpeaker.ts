import { type Room, RoomEvent } from "livekit-client";
import { useEffect, useState } from "react";
import { loudestOther } from "./layoutRules";

/** So long at least, whoever speaks stays on the stage. */
const SPEAKER_HOLD_MS = 1500;

/** Whom to show large. In a silence that is still the last one who spoke. */
export function useActiveSpeaker(room: Room, meId: string): string | null {
  const [speakerId, setSpeakerId] = useState<string | null>(null);
  useEffect(() => {
    let current: string | null = null;
    let since = 0;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const follow = () => {
      const speakerIds = room.activeSpeakers.map(({ identity }) => identity);
      const next = loudestOther(speakerIds, meId);
      if (!next || next === current) return;
      clearTimeout(timer);
      const waitMs = since + SPEAKER_HOLD_MS - Date.now();
      if (waitMs > 0) {
        timer = setTimeout(follow, waitMs); // by then somebody else may be the loudest
        return;
      }
      current = next;
      since = Date.now();
      setSpeakerId(next);
    };
    follow();
    room.on(RoomEvent.ActiveSpeakersChanged, follow);
    return () => {
      clearTimeout(timer);
      room.off(RoomEvent.ActiveSpeakersChanged, follow);
    };
  }, [room, meId]);
  return speakerId;
}
