import { type ComponentRef, useEffect, useRef, useState } from "react";
import { View } from "react-native";
import { fireConfetti } from "../../ui/Confetti";
import type { BubbleLook } from "../bubbleLook";
import { useSeen } from "../useSeen";
import { TimeLeft } from "./TimeLeft";

const BEFORE_MS = 3_600_000;
const AFTER_MS = 60_000;

/** Whether the seconds count. */
export function isTicking(at: number, now: number): boolean {
  return at - now < BEFORE_MS && at > now - AFTER_MS;
}

/** Goes by the second, and celebrates when the moment comes while somebody looks. */
export function LastHour({ at, look }: { at: number; look: BubbleLook }) {
  const part = useRef<ComponentRef<typeof View>>(null);
  const [now, setNow] = useState(Date.now);
  const isSeen = useSeen(part, now < at);

  useEffect(() => {
    if (!isSeen) return;
    let timer: ReturnType<typeof setTimeout>;
    const waitForNext = () => {
      const left = at - Date.now();
      // To the next second of the countdown, not of the clock: a plain interval would skip some.
      if (left > 0) timer = setTimeout(tick, (left % 1000) + 1);
    };
    const tick = () => {
      setNow(Date.now());
      if (at <= Date.now()) fireConfetti();
      else waitForNext();
    };
    setNow(Date.now());
    waitForNext();
    return () => clearTimeout(timer);
  }, [at, isSeen]);

  return (
    <View ref={part}>
      <TimeLeft at={at} now={now} look={look} />
    </View>
  );
}
