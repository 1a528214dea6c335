/*
 * Puts the audio output of a call on one control. useAudioRoute supplies the current route, the
 * choices and the function that switches, and the rules in audioRoutes decide how the button looks
 * and what a press does. With just the phone's own outputs a press switches directly; otherwise it
 * opens a sheet with one row per choice.
 */
import type { Room } from "livekit-client";
import { useState } from "react";
import { t } from "../../foundation/i18n";
import type { CallOutputs } from "../../platform/contracts";
import { Icon } from "../../ui/Icon";
import { BottomSheet, SheetRow } from "../../ui/Sheet";
import { useTheme } from "../../ui/theme";
import { Control } from "../frame/ControlBar";
import { isSpeakerToggle, routeButton, routeIcon, routeLabel } from "./audioRoutes";
import { useAudioRoute } from "./useAudioRoute";

interface AudioRouteButtonProps {
  outputs: CallOutputs;
  room: Room;
  isVideo: boolean;
  onOpenChange: (isOpen: boolean) => void;
}

/** Turns the loudspeaker on and off, or offers a list while something else is connected. */
export function AudioRouteButton({ outputs, room, isVideo, onOpenChange }: AudioRouteButtonProps) {
  const theme = useTheme();
  const state = useAudioRoute(outputs, room, isVideo);
  const { route, choices, deviceName, select } = state;
  const [isOpen, setOpen] = useState(false);
  const button = routeButton(state, isVideo);
  // Keeps the sheet and the caller's idea of it in step, so opening and closing both have to go
  // through here.
  const show = (next: boolean) => {
    setOpen(next);
    onOpenChange(next);
  };
  const press = () => {
    // In this mode active means that the speaker is on, so a press picks the opposite. An empty
    // list of choices counts as a toggle too.
    if (isSpeakerToggle(state)) select(button.active ? "earpiece" : "speaker");
    else show(true);
  };
  return (
    <>
      <Control {...button} onPress={press} />
      <BottomSheet visible={isOpen} onClose={() => show(false)} title={t("Audio")}>
        {choices.map((choice) => (
          <SheetRow
            key={choice}
            icon={<Icon name={routeIcon(choice)} size={20} color={theme.accent} />}
            label={routeLabel(choice, deviceName)}
            trailing={choice === route && <Icon name="checkmark" size={20} color={theme.accent} />}
            onPress={() => {
              show(false);
              select(choice);
            }}
          />
        ))}
      </BottomSheet>
    </>
  );
}
