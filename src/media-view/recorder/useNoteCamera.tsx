import { useRef, useState } from "react";
import { StyleSheet } from "react-native";
import type { VideoNoteCameraHandle } from "../../platform/contracts";
import { VideoNoteCamera } from "../../platform/VideoNoteCamera";

/** The camera that films the person, or the one on the other side. Show `picture` only while it shall be on. */
export function useNoteCamera(isOn: boolean) {
  const handle = useRef<VideoNoteCameraHandle>(null);
  const [facing, setFacing] = useState<"front" | "back">("front");
  const [isReady, setReady] = useState(false);
  const [canTurn, setCanTurn] = useState(false);
  const [problem, setProblem] = useState<string | null>(null);
  const hasFallenBack = useRef(false);
  if (isReady && !isOn) setReady(false);

  const turn = () => {
    setReady(false);
    setFacing(facing === "front" ? "back" : "front");
  };
  const fail = (message: string) => {
    if (facing === "back" || hasFallenBack.current) return setProblem(message);
    hasFallenBack.current = true;
    turn();
  };
  const begin = (isOneOfTwo: boolean) => {
    setReady(true);
    setCanTurn(isOneOfTwo);
    setProblem(null);
  };
  return {
    handle,
    isReady,
    problem,
    turn: canTurn ? turn : null,
    picture: (
      <VideoNoteCamera
        ref={handle}
        facing={facing}
        onReady={begin}
        onError={fail}
        style={StyleSheet.absoluteFill}
      />
    ),
  };
}
