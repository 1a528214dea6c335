import { useEffect, useState } from "react";
import { StyleSheet, View } from "react-native";
import type { ShownMoment } from "../shownMoments";
import { MomentStage, type StageRole } from "./MomentStage";

interface StagesProps {
  current: ShownMoment;
  /** Shown next, unless the person goes back or leaves. */
  ahead: ShownMoment | undefined;
  onReady: (momentId: string) => void;
}

const SETTLED_MS = 350;

/** The moment on screen, between the one it covers and the one that is made ready. */
export function Stages({ current, ahead, onReady }: StagesProps) {
  const [shown, setShown] = useState<{ current: ShownMoment; before?: ShownMoment }>({ current });
  if (shown.current.id !== current.id) setShown({ current, before: shown.current });
  // Opening a picture takes the processor, which the one on screen needs while it fades in.
  const [settledId, setSettledId] = useState<string | null>(null);
  useEffect(() => {
    const timer = setTimeout(() => setSettledId(current.id), SETTLED_MS);
    return () => clearTimeout(timer);
  }, [current.id]);
  const roles: [ShownMoment | undefined, StageRole][] = [
    [shown.before, "before"],
    [current, "current"],
    [settledId === current.id ? ahead : undefined, "ahead"],
  ];
  const stages = new Map<string, { moment: ShownMoment; role: StageRole }>();
  for (const [moment, role] of roles) {
    const isTaken = moment && stages.has(moment.id);
    if (moment && !isTaken) stages.set(moment.id, { moment, role });
  }
  return (
    <View style={[StyleSheet.absoluteFill, styles.stages]}>
      {[...stages.values()].map((stage) => (
        <MomentStage key={stage.moment.id} {...stage} onReady={onReady} />
      ))}
    </View>
  );
}

const styles = StyleSheet.create({ stages: { pointerEvents: "none", zIndex: 0 } });
