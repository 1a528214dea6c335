/*
 * Fills the floating window of a connected call, and holds the choice of the one picture worth
 * showing in a small space. Events of the media room drive it: they make the hooks read the
 * connection, the speakers and the tracks again. From these, the focus is found first and the
 * video second; without a video, a face with the status takes its place. The picture-in-picture
 * stage uses the same choice through useFocus.
 */
import { type Participant, type Room, RoomEvent, Track } from "livekit-client";
import type { ComponentProps } from "react";
import { StyleSheet, View } from "react-native";
import { t } from "../../foundation/i18n";
import type { CallState } from "../../model/callState";
import { toggleMicrophone } from "../controls/ownMedia";
import { PersonVideo } from "../stage/PersonVideo";
import { useSourceState } from "../stage/personFacts";
import { type RoomPerson, useRoomPeople } from "../stage/roomPeople";
import { useActiveSpeaker } from "../stage/useActiveSpeaker";
import { useCallClock } from "../stage/useCallClock";
import { useRoomValue } from "../stage/useRoomValue";
import { FaceView } from "./FaceView";
import { SmallButton, Window } from "./FloatingWindow";
import type { CallPeople } from "./useCallPeople";

interface LiveWindowProps {
  room: Room;
  call: CallState | null;
  meId: string;
  people: CallPeople;
  onOpen: () => void;
  onEnd: () => void;
}

const CONNECTION_EVENTS = [RoomEvent.ConnectionStateChanged];
const SPEAKER_EVENTS = [RoomEvent.ActiveSpeakersChanged];

/** Who speaks, what is to be seen, and how long the call has been going. */
export default function LiveWindow({ room, call, meId, people, onOpen, onEnd }: LiveWindowProps) {
  const { focus, seen } = useFocus(room, meId, people.otherId);
  // In a group, anybody but this person counts; in a direct call, only the other one. The own
  // voice therefore never makes the ring pulse.
  const isHeard = useRoomValue(room, SPEAKER_EVENTS, () =>
    room.activeSpeakers.some(({ identity }) =>
      people.isGroup ? identity !== meId : identity === people.otherId,
    ),
  );
  const status = useLiveStatus(room, call);
  // A microphone that is not published yet counts as not on, so the button then offers to unmute.
  const isOn = useSourceState(room.localParticipant, Track.Source.Microphone) === "on";
  return (
    <Window
      label={t("Return to call with {title}, {status}", { title: people.title, status })}
      onOpen={onOpen}
      controls={
        <>
          <SmallButton
            icon={isOn ? "mic" : "mic-off"}
            label={isOn ? t("Mute microphone") : t("Unmute microphone")}
            active={!isOn}
            exposes={!isOn}
            onPress={() => void toggleMicrophone(room)}
          />
          <SmallButton icon="call" label={t("End call")} danger onPress={onEnd} />
        </>
      }
    >
      {seen ? (
        <View style={styles.video}>
          <PersonVideo key={seen.track.sid} {...seen} fit="cover" zOrder={1} />
        </View>
      ) : (
        <Face
          person={people.isGroup ? undefined : focus?.participant}
          face={people.face}
          ring={call?.state === "ringing" || isHeard}
          status={status}
        />
      )}
    </Window>
  );
}

/**
 * Split in two because the microphone hook needs a participant, and hooks can't be called
 * conditionally. Groups pass none, as their face stands for the chat and not for one person.
 */
function Face({ person, ...view }: ComponentProps<typeof FaceView> & { person: Participant | undefined }) {
  return person ? <OneFace person={person} {...view} /> : <FaceView {...view} />;
}

function OneFace({ person, ...view }: ComponentProps<typeof FaceView> & { person: Participant }) {
  // Only "off" counts as muted; a microphone that is missing shows no badge.
  const isMuted = useSourceState(person, Track.Source.Microphone) === "off";
  return <FaceView {...view} muted={isMuted} />;
}

function useLiveStatus(room: Room, call: CallState | null): string {
  // The connection is judged before the call: while the room is not connected, neither ringing nor
  // the clock is shown. Any state besides connecting and connected reads as reconnecting.
  const state = useRoomValue(room, CONNECTION_EVENTS, () => room.state);
  const clock = useCallClock(call);
  if (state === "connecting") return t("Connecting…");
  if (state !== "connected") return t("Reconnecting…");
  if (call?.state === "ringing") return t("Ringing…");
  return clock ?? t("Connected");
}

/** Who and what of a call to show where there is room for one picture. */
export function useFocus(room: Room, meId: string, otherId: string | null) {
  const people = useRoomPeople(room);
  // The own entry is taken out for the focus, but mainVideo gets the full list, since it may fall
  // back to the own camera.
  const others = people.filter(({ id }) => id !== meId);
  const speakerId = useActiveSpeaker(room, meId);
  // In a direct call the other person is the focus, whoever speaks. In a group with Ana and Ben it
  // is Ben while he is the active speaker; once he has left, the speaker's id matches nobody and
  // Ana, the first in the list, takes over. With nobody else there it is null.
  const focusId =
    otherId ?? (others.some(({ id }) => id === speakerId) ? speakerId : (others[0]?.id ?? null));
  return { focus: others.find(({ id }) => id === focusId), seen: mainVideo(people, meId, focusId) };
}

/** A shared screen says most, then whoever speaks. The own face only keeps somebody company who is alone. */
function mainVideo(people: readonly RoomPerson[], meId: string, focusId: string | null) {
  const others = people.filter(({ id }) => id !== meId);
  // If several people share, the last one in the list is shown. An own shared screen is not
  // considered.
  const sharer = others.findLast(({ screen }) => screen);
  if (sharer) return { person: sharer, track: sharer.screen! };
  // The order is the preference: the focus first, then the others as listed. If Ben is the focus
  // without a camera and Ana has one, Ana is shown. The full list is used only when there are no
  // others, and then holds at most the own entry. The first item may be undefined, hence the
  // optional access below.
  const filmed = [others.find(({ id }) => id === focusId), ...(others.length > 0 ? others : people)];
  const person = filmed.find((one) => one?.camera);
  return person ? { person, track: person.camera! } : null;
}

const styles = StyleSheet.create({
  video: { borderRadius: 10, bottom: 4, left: 4, overflow: "hidden", position: "absolute", right: 4, top: 4 },
});
