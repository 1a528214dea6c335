/*
 * Reads single facts about a participant and keeps them current for the component that asks. Each
 * hook hands `useRoomValue` the participant, a list of events and a function that reads the fact.
 * The events only say when to look, and the value comes from the participant or track itself, so
 * an event left out of a list can leave an old value on the screen. The lists stand outside the
 * hooks, so that each render passes the same array.
 */
import { type Participant, ParticipantEvent, Track, type VideoTrack } from "livekit-client";
import { isStreamPaused } from "./connectionQuality";
import { useRoomValue } from "./useRoomValue";

// What the media room tells of one person, for whoever draws it.

const SPEAKING_EVENTS = [ParticipantEvent.IsSpeakingChanged];
const QUALITY_EVENTS = [ParticipantEvent.ConnectionQualityChanged];
/**
 * A newly subscribed track brings a stream state of its own, so that is a moment to look as well.
 */
const STREAM_EVENTS = [ParticipantEvent.TrackStreamStateChanged, ParticipantEvent.TrackSubscribed];
/**
 * Publishing and muting can both change what `useSourceState` returns, and the local participant
 * tells of its publications by separate events.
 */
const TRACK_EVENTS = [
  ParticipantEvent.TrackMuted,
  ParticipantEvent.TrackUnmuted,
  ParticipantEvent.TrackPublished,
  ParticipantEvent.TrackUnpublished,
  ParticipantEvent.LocalTrackPublished,
  ParticipantEvent.LocalTrackUnpublished,
];

export function useIsSpeaking(person: Participant): boolean {
  return useRoomValue(person, SPEAKING_EVENTS, () => person.isSpeaking);
}

/** By the names of `connectionQuality.ts`. */
export function useConnectionQuality(person: Participant): string {
  return useRoomValue(person, QUALITY_EVENTS, () => person.connectionQuality);
}

/**
 * "missing" means that nothing is published from the source, "off" that something is but it is
 * muted.
 */
export function useSourceState(person: Participant, source: Track.Source): "on" | "off" | "missing" {
  return useRoomValue(person, TRACK_EVENTS, () => {
    const publication = person.getTrackPublication(source);
    if (!publication) return "missing";
    return publication.isMuted ? "off" : "on";
  });
}

/**
 * Somebody who has published no microphone counts as muted too, as "missing" isn't "on".
 */
export function useIsMicrophoneOff(person: Participant): boolean {
  return useSourceState(person, Track.Source.Microphone) !== "on";
}

/**
 * Without a track the stream state is undefined, which counts as not paused.
 */
export function useVideoPaused(person: Participant, track: VideoTrack | null): boolean {
  return useRoomValue(person, STREAM_EVENTS, () => {
    const { streamState } = (track ?? {}) as { streamState?: Track.StreamState };
    return isStreamPaused(streamState);
  });
}
