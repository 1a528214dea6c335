/*
 * Runs a call's picture-in-picture: it keeps the system informed about the call, answers the small
 * window's buttons, and draws the picture once the app is in that window. The hooks work during
 * the whole time this is mounted, while something is rendered only in picture-in-picture. The
 * picture comes from the same focus rule as the floating window's. A remote track is also
 * registered as visible, so that the media library keeps it running.
 */
import { RemoteVideoTrack, type Room, RoomEvent, Track, type VideoTrack } from "livekit-client";
import { useEffect } from "react";
import { StyleSheet, useWindowDimensions, View } from "react-native";
import { useAuthStore } from "../../auth/authStore";
import { selectOngoing, useCallStore } from "../../calls/callStore";
import { endCall, useCallSession } from "../../calls/session/callSession";
import {
  useAppOutOfSight,
  useInPictureInPicture,
  usePictureInPictureActions,
  usePictureInPictureArming,
} from "../../calls/small-window/pictureInPicture";
import { pipAspect } from "../../calls/small-window/pipRules";
import { Avatar } from "../../ui/Avatar";
import { PersonVideo } from "../stage/PersonVideo";
import { useSourceState } from "../stage/personFacts";
import { useRoomValue } from "../stage/useRoomValue";
import { useFocus } from "./LiveWindow";
import { useCallPeople } from "./useCallPeople";

const CONNECTION_EVENTS = [RoomEvent.ConnectionStateChanged];
const { Microphone, ScreenShare } = Track.Source;

export default function PictureInPictureStage({
  conversationId,
  room,
}: {
  conversationId: string;
  room: Room;
}) {
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const ongoing = useCallStore(selectOngoing(conversationId));
  const lastCall = useCallSession((store) => store.call);
  const call = ongoing ?? lastCall;
  const { otherId, face } = useCallPeople(conversationId, call, meId);
  const { seen } = useFocus(room, meId, otherId);
  // The publication is looked up only when the chosen track is a shared screen, whose dimensions
  // then give the aspect. For a camera this is false, and pipAspect gets null. With nothing to
  // see, the aspect itself is null.
  const screen =
    seen?.person.screen === seen?.track && seen?.person.participant.getTrackPublication(ScreenShare);

  usePictureInPictureArming({
    connected: useRoomValue(room, CONNECTION_EVENTS, () => room.state === "connected"),
    isVideo: useCallSession(({ session }) => session?.agreed.kind === "video"),
    aspect: seen && pipAspect(screen ? screen.dimensions : null),
    muted: useSourceState(room.localParticipant, Microphone) !== "on",
    onCallScreen: useCallSession(({ onScreen }) => onScreen === conversationId),
  });
  usePictureInPictureActions((action) => {
    const { localParticipant } = room;
    // Ending goes through the session, by conversation, and not through the room.
    if (action === "hangUp") endCall(conversationId);
    else {
      // Reads the microphone at the moment of the press, so the action toggles: muted gives true,
      // unmuted gives false. An action other than these two ends up as false and mutes.
      const isOn = action === "microphone" && !localParticipant.isMicrophoneEnabled;
      localParticipant.setMicrophoneEnabled(isOn).catch(() => {}); // nothing can be said there; the button stays as it was
    }
  });

  // Nothing on the screen would tell any longer that the others still see this person. The voice goes on.
  useAppOutOfSight(() => void room.localParticipant.setCameraEnabled(false).catch(() => {}));

  // Must come after the hooks above: they have to be at work before the small window opens, not
  // only inside it.
  if (!useInPictureInPicture()) return null;
  return (
    <View style={[StyleSheet.absoluteFill, styles.stage]}>
      {seen ? <SmallVideo key={seen.track.sid} {...seen} /> : <Avatar {...face} size={72} />}
    </View>
  );
}

function SmallVideo(picture: Pick<Parameters<typeof PersonVideo>[0], "person" | "track">) {
  // Called in a component of its own, so it runs only while a video is drawn; its cleanup ends the
  // registration when the picture goes.
  useSeenFromBehind(picture.track);
  return <PersonVideo {...picture} fit="cover" zOrder={2} />;
}

/** For the library, nobody looks at an app in the background: it would have the picture stopped. */
function useSeenFromBehind(track: VideoTrack) {
  const { width, height } = useWindowDimensions();
  useEffect(() => {
    // The own camera is a local track, which is not received and has no such observation.
    if (!(track instanceof RemoteVideoTrack)) return;
    const view = {
      element: {},
      // The sizes are captured by this object, so the effect registers a new one when the window
      // changes its size. With adaptive streaming, the library chooses the quality to receive by
      // them.
      width: () => width,
      height: () => height,
      visible: true,
      pictureInPicture: true,
      visibilityChangedAt: undefined,
      // Nothing is measured or watched here: the values stay fixed for as long as the object is
      // registered.
      observe() {},
      stopObserving() {},
    };
    // The cleanup has to pass this same object, as it is what identifies the registration.
    track.observeElementInfo(view);
    return () => track.stopObservingElementInfo(view);
  }, [track, width, height]);
}

const styles = StyleSheet.create({
  stage: { alignItems: "center", backgroundColor: "#000000", justifyContent: "center" },
});
