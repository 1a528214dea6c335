/*
 * Lowers the camera video of a call, received and sent, while less data is wanted. `useIsOn`
 * combines the preference, the network in use and the switch of this call; `useDataSaverKeeper`
 * applies the outcome to the room and undoes it when it turns off. Shared state sits outside the
 * components: the override for one room, the rooms made lighter, and a memo for each sender to
 * compare its limits against.
 */
import {
  type LocalTrack,
  type RemoteTrackPublication,
  type Room,
  RoomEvent,
  Track,
  VideoQuality,
} from "livekit-client";
import { useEffect, useSyncExternalStore } from "react";
import { create } from "zustand";
import { usePrefsStore } from "../../foundation/prefs";
import { dataSaverOn } from "../../foundation/rules/dataSaver";
import { mobileData } from "../../platform/mobileData";
import { useCallSession } from "./callSession";
import { type EncodingLimits, type LimitsMemo, reconcileEncodings } from "./lighterVideo";

const AGAIN_MS = 4000;

/** The switch in a call counts for that call alone. */
const useOverride = create<{ room: Room | null; isOn: boolean | null }>()(() => ({ room: null, isOn: null }));

const memos = new WeakMap<RTCRtpSender, LimitsMemo>();
const lightRooms = new WeakSet<Room>();

/** For the call that this phone is in. */
export function useCallDataSaver(): { on: boolean; toggle: () => void } {
  const room = useCallSession((store) => store.room);
  const on = useIsOn(room);
  return { on, toggle: () => useOverride.setState({ room, isOn: !on }) };
}

/** Keeps the pictures of a room small while less data is wanted. Voices stay as they are. */
export function useDataSaverKeeper(room: Room) {
  const isOn = useIsOn(room);
  useEffect(() => {
    if (!isOn) {
      // Only a room that was made light is put back; one that never was is left alone. The cleanup
      // below just removes timer and listeners, so going back to full quality happens here.
      if (lightRooms.delete(room)) adjustVideo(room, false);
      return;
    }
    lightRooms.add(room);
    const adjust = () => adjustVideo(room, true);
    const adjustOwn = () => void adjustCamera(room, true);
    const adjustOne = (_: unknown, publication: RemoteTrackPublication) =>
      setRemoteQuality(publication, true);
    adjust();
    room
      .on(RoomEvent.TrackSubscribed, adjustOne)
      .on(RoomEvent.LocalTrackPublished, adjustOwn)
      .on(RoomEvent.Reconnected, adjust);
    // Besides the events, the own camera is looked at every 4 s, so that limits changed in
    // between, or a try that failed, are picked up.
    const timer = setInterval(adjustOwn, AGAIN_MS);
    return () => {
      clearInterval(timer);
      room
        .off(RoomEvent.TrackSubscribed, adjustOne)
        .off(RoomEvent.LocalTrackPublished, adjustOwn)
        .off(RoomEvent.Reconnected, adjust);
    };
  }, [room, isOn]);

  useEffect(() => {
    const forget = () => {
      // The room is compared first, since the override may already be that of another call.
      if (useOverride.getState().room === room) useOverride.setState({ room: null, isOn: null });
    };
    room.on(RoomEvent.Disconnected, forget);
    return () => void room.off(RoomEvent.Disconnected, forget);
  }, [room]);
}

function useIsOn(room: Room | null): boolean {
  const choice = usePrefsStore(({ callDataSaver }) => callDataSaver);
  const isOnMobileData = useSyncExternalStore(mobileData.onChange, mobileData.isUsed) === true;
  // An override made for another room counts as none, so a new call starts from the preference.
  const override = useOverride((store) => (room && store.room === room ? store.isOn : null));
  return dataSaverOn(choice, isOnMobileData, override);
}

function adjustVideo(room: Room, isLight: boolean) {
  for (const { trackPublications } of room.remoteParticipants.values()) {
    for (const publication of trackPublications.values()) setRemoteQuality(publication, isLight);
  }
  void adjustCamera(room, isLight);
}

function setRemoteQuality(publication: RemoteTrackPublication, isLight: boolean) {
  // A shared screen keeps its quality.
  if (publication.source !== Track.Source.Camera) return;
  publication.setVideoQuality(isLight ? VideoQuality.LOW : VideoQuality.HIGH);
}

async function adjustCamera({ localParticipant }: Room, isLight: boolean) {
  const track = localParticipant.getTrackPublication(Track.Source.Camera)?.track as LocalTrack | undefined;
  const sender = track?.sender;
  if (!sender) return;
  const before = memos.get(sender) ?? null;
  try {
    const parameters = sender.getParameters();
    const { next, memo } = reconcileEncodings(parameters.encodings.map(limitsOf), before, isLight);
    // Stored before the wait below, so that an overlapping run already works from the new memo.
    remember(sender, memo);
    if (!next) return;
    const encodings = parameters.encodings.map((encoding, index) => ({
      ...encoding,
      ...wordsOf(next[index]),
    }));
    // `setParameters` wants back what `getParameters` gave, transaction id included, so just the
    // encodings are exchanged.
    await sender.setParameters({ ...parameters, encodings });
  } catch {
    remember(sender, before); // the next look tries again
  }
}

function remember(sender: RTCRtpSender, memo: LimitsMemo | null) {
  if (memo) memos.set(sender, memo);
  else memos.delete(sender);
}

function limitsOf(encoding: RTCRtpEncodingParameters): EncodingLimits {
  const { maxBitrate = null, maxFramerate = null, scaleResolutionDownBy = null } = encoding;
  return { maxBitrate, maxFramerate, scaleResolutionDownBy };
}

/**
 * Undefined overwrites the old value in the spread and so lifts the limit; null would be converted
 * to 0.
 */
function wordsOf({ maxBitrate, maxFramerate, scaleResolutionDownBy }: EncodingLimits) {
  return {
    maxBitrate: maxBitrate ?? undefined,
    maxFramerate: maxFramerate ?? undefined,
    scaleResolutionDownBy: scaleResolutionDownBy ?? undefined,
  };
}
