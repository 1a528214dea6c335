/*
 * Films a short video in the browser. An effect opens a stream for the side asked for and puts it
 * into the preview element; `record` takes it from there and gives it to a MediaRecorder, whose
 * pieces become one file behind an object URL. The stream therefore lives exactly as long as the
 * effect, and `record` answers null before it has arrived.
 */
import { useEffect, useEffectEvent, useImperativeHandle, useRef } from "react";
import { View } from "react-native";
import { t } from "../foundation/i18n";
import type { FilmingPermissions, RecordedVideo, VideoNoteCameraProps } from "./contracts";

/** What phones can play. Not every computer can write the sound of the first. */
const FORMAT = ["video/mp4;codecs=avc1.42E01E,mp4a.40.2", "video/mp4;codecs=avc1.42E01E,opus"].find((type) =>
  globalThis.MediaRecorder?.isTypeSupported(type),
);
const BITS_PER_SECOND = 1_500_000;

export const canRecordVideo = () => FORMAT !== undefined;

/** Browsers ask for both at once. */
export const filmingPermissions: FilmingPermissions = [
  { read: readPermissions, request: requestPermissions },
];

/**
 * Both are needed: camera "granted" with microphone "prompt" gives granted false and canAskAgain
 * true, while a single "denied" makes both false.
 */
async function readPermissions() {
  const names = ["camera", "microphone"] as PermissionName[];
  const answers = await Promise.all(names.map((name) => navigator.permissions.query({ name })));
  const states = answers.map(({ state }) => state);
  return {
    granted: states.every((state) => state === "granted"),
    canAskAgain: !states.includes("denied"),
  };
}

async function requestPermissions() {
  try {
    // Opened only so that the browser asks, and ended at once; the preview opens a stream of its
    // own.
    end(await navigator.mediaDevices.getUserMedia({ video: true, audio: true }));
  } catch (error) {
    if (nameOf(error) === "NotAllowedError") return { ...(await readPermissions()), granted: false };
    // What else is wrong, the camera says when it starts.
  }
  return { granted: true, canAskAgain: true };
}

/** On for as long as it is mounted. */
export function VideoNoteCamera({ ref, facing, onReady, onError, ...view }: VideoNoteCameraProps) {
  const preview = useRef<HTMLVideoElement>(null);
  const filming = useRef<ReturnType<typeof film>>(null);
  const tellReady = useEffectEvent(onReady);
  const tellError = useEffectEvent(onError);

  useEffect(() => {
    const video = preview.current!;
    // A request for the camera can't be called back. A stream that comes after the cleanup has to
    // be ended on arrival, or the camera would stay on with nobody holding it.
    let isOver = false;
    open(facing).then(
      (stream) => {
        if (isOver) return end(stream);
        video.srcObject = stream;
        // Those of computers look one way only.
        tellReady(stream.getVideoTracks()[0].getSettings().facingMode !== undefined);
      },
      (error) => {
        const isMissing = nameOf(error) === "NotFoundError";
        if (!isOver) tellError(isMissing ? t("This device has no camera") : String(error.message));
      },
    );
    // Runs when `facing` changes too: the old camera is let go before the next one is opened.
    return () => {
      isOver = true;
      if (video.srcObject) end(video.srcObject as MediaStream);
      video.srcObject = null;
    };
  }, [facing]);

  useImperativeHandle(
    ref,
    () => ({
      async record(maxSeconds) {
        const stream = preview.current?.srcObject as MediaStream | null;
        if (!stream) return null;
        filming.current = film(stream, maxSeconds);
        return filming.current.video;
      },
      stop: () => filming.current?.stop(),
    }),
    [],
  );

  // Turns the preview alone, like a mirror; the recorder reads the stream itself, which stays as
  // it is.
  const mirrored = facing === "front" ? "scaleX(-1)" : undefined;
  return (
    <View {...view}>
      <video
        ref={preview}
        autoPlay
        muted
        playsInline
        aria-hidden
        style={{ height: "100%", objectFit: "cover", transform: mirrored, width: "100%" }}
      />
    </View>
  );
}

function open(facing: VideoNoteCameraProps["facing"]) {
  const facingMode = facing === "front" ? "user" : "environment";
  return navigator.mediaDevices.getUserMedia({ video: { facingMode, height: { ideal: 480 } }, audio: true });
}

function end(stream: MediaStream) {
  for (const track of stream.getTracks()) track.stop();
}

/**
 * Starts at once and returns the promise of the file together with the way to end it. Ended tracks
 * end the recorder as well, so the promise also settles when the preview goes away while filming.
 */
function film(stream: MediaStream, maxSeconds: number) {
  const recorder = new MediaRecorder(stream, { mimeType: FORMAT, videoBitsPerSecond: BITS_PER_SECOND });
  const pieces: Blob[] = [];
  const video = new Promise<RecordedVideo | null>((resolve, reject) => {
    recorder.ondataavailable = ({ data }) => pieces.push(data);
    recorder.onerror = () => reject(new Error(t("Something went wrong")));
    // Also when the camera is taken away.
    recorder.onstop = () => {
      // `limit` is set further down, but this runs only after the recorder has started, when it
      // has its value.
      clearTimeout(limit);
      const file = new Blob(pieces, { type: "video/mp4" });
      // Nothing recorded gives null instead of an empty file.
      resolve(file.size > 0 ? { uri: URL.createObjectURL(file), mime: file.type } : null);
    };
  });
  const stop = () => {
    // The button and the time limit can both get here; the later one finds the recorder inactive
    // and does nothing.
    if (recorder.state === "recording") recorder.stop();
  };
  const limit = setTimeout(stop, 1000 * maxSeconds);
  recorder.start();
  return { video, stop };
}

function nameOf(error: unknown) {
  return error instanceof DOMException ? error.name : null;
}
