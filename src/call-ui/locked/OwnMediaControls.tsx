/*
 * Draws the buttons for one's own microphone and camera from the state of the room's local
 * participant, and keeps none itself. The microphone can go both ways, while the camera button
 * exists only as long as the camera is on, so a press takes it away.
 */
import { type Room, Track } from "livekit-client";
import { t } from "../../foundation/i18n";
import { toggleCamera, toggleMicrophone } from "../controls/ownMedia";
import { Control } from "../frame/ControlBar";
import { useSourceState } from "../stage/personFacts";

const { Microphone, Camera } = Track.Source;

/** The camera can only be turned off here: nobody could see what it shows. */
export default function OwnMediaControls({ room }: { room: Room }) {
  const isHeard = useSourceState(room.localParticipant, Microphone) === "on";
  const isSeen = useSourceState(room.localParticipant, Camera) === "on";
  return (
    <>
      <Control
        icon={isHeard ? "mic" : "mic-off"}
        label={t(isHeard ? "Mute" : "Unmute")}
        active={!isHeard}
        exposes={!isHeard}
        onPress={() => toggleMicrophone(room)}
      />
      {isSeen && (
        <Control icon="videocam" label={t("Camera")} active pressed onPress={() => toggleCamera(room)} />
      )}
    </>
  );
}
