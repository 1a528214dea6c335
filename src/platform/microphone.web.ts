import { VOICE_MIME } from "../foundation/rules/voiceValues";
import type { Microphone, Recording } from "./soundContracts";

const VOICE_WEB_RECORDING = {
  /** Not every computer can write the first. */
  mimeType: [`${VOICE_MIME};codecs=mp4a.40.2`, VOICE_MIME].find((type) =>
    globalThis.MediaRecorder?.isTypeSupported(type),
  ),
  bitsPerSecond: 128_000,
};

export const CAN_RECORD = VOICE_WEB_RECORDING.mimeType !== undefined && navigator.mediaDevices !== undefined;
/** Browsers go on listening when the page can't be seen any more. */
export const RESTS_WHILE_AWAY = false;

export const microphone: Microphone = {
  // Browsers ask by themselves, some of them each time.
  read: async () => ({ granted: true }),
  request: async () => ({ granted: true }),

  async record() {
    try {
      return await record(await navigator.mediaDevices.getUserMedia({ audio: true }));
    } catch (error) {
      if (error instanceof DOMException && error.name === "NotAllowedError") return null;
      throw error;
    }
  },
};

async function record(stream: MediaStream): Promise<Recording> {
  try {
    return await recordingOf(stream);
  } catch (error) {
    close(stream);
    throw error;
  }
}

function close(stream: MediaStream) {
  for (const track of stream.getTracks()) track.stop();
}

async function recordingOf(stream: MediaStream): Promise<Recording> {
  const pieces: Blob[] = [];
  const recorder = new MediaRecorder(stream, VOICE_WEB_RECORDING);
  let startedAt = 0;
  let endedAt: number | null = null;
  const ended = new Promise<void>((resolve) => {
    // Also when the microphone is taken away.
    recorder.onstop = () => {
      endedAt ??= Date.now();
      close(stream);
      meter?.close();
      resolve();
    };
  });
  recorder.ondataavailable = ({ data }) => pieces.push(data);
  let meter: ReturnType<typeof createMeter> | undefined;

  await new Promise<void>((resolve, reject) => {
    recorder.onstart = () => resolve();
    recorder.onerror = () => reject(new Error("The microphone can't be recorded"));
    recorder.start();
  });
  startedAt = Date.now();

  return {
    status() {
      // Not before it is asked for: the first takes long to make, and nobody should wait for it to speak.
      if (endedAt === null) meter ??= createMeter(stream);
      const durationMs = (endedAt ?? Date.now()) - startedAt;
      return { durationMs, level: meter?.level(), isOver: endedAt !== null };
    },
    async stop() {
      endedAt ??= Date.now();
      if (recorder.state !== "inactive") recorder.stop();
      await ended;
      const file = new Blob(pieces, { type: VOICE_MIME });
      if (file.size === 0) throw new Error("Nothing was recorded");
      return URL.createObjectURL(file);
    },
  };
}

function createMeter(stream: MediaStream) {
  const context = new AudioContext();
  const analyser = context.createAnalyser();
  const samples = new Float32Array(analyser.fftSize);
  context.createMediaStreamSource(stream).connect(analyser);
  return {
    level() {
      analyser.getFloatTimeDomainData(samples);
      const peak = samples.reduce((highest, sample) => Math.max(highest, Math.abs(sample)), 0);
      return 20 * Math.log10(peak);
    },
    close: () => void context.close(),
  };
}
