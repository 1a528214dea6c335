/*
 * Puts a pulse ring in the theme's accent colour around its children, active while the participant
 * speaks, and listens for that itself so that its parent needn't.
 */
import type { Participant } from "livekit-client";
import type { ReactNode } from "react";
import { useCallTheme } from "../callScheme";
import { PulseRing } from "../PulseRing";
import { useIsSpeaking } from "./personFacts";

interface SpeakingRingProps {
  participant: Participant;
  size: number;
  children: ReactNode;
}

export function SpeakingRing({ participant, ...ring }: SpeakingRingProps) {
  const theme = useCallTheme();
  return <PulseRing {...ring} active={useIsSpeaking(participant)} color={theme.accent} />;
}
