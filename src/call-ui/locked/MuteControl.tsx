/*
 * Draws one button that mutes and unmutes the local participant; it keeps no state of its own, and
 * any microphone state but "on" is shown as muted.
 */
import { type Room, Track } from "livekit-client";
import { t } from "../../foundation/i18n";
import { toggleMicrophone } from "../controls/ownMedia";
import { Control } from "../frame/ControlBar";
import { useSourceState } from "../stage/personFacts";

export default function MuteControl({ room }: { room: Room }) {
  const isOn = useSourceState(room.localParticipant, Track.Source.Microphone) === "on";
  return (
    <Control
      icon={isOn ? "mic" : "mic-off"}
      label={t(isOn ? "Mute" : "Unmute")}
      active={!isOn}
      onPress={() => toggleMicrophone(room)}
    />
  );
}
