import { requireNativeModule } from "expo";
import { AudioEncodingAndroid, ExpoSpeechRecognitionModule as recognizer } from "expo-speech-recognition";
import { Platform } from "react-native";
import type { SpeechToText } from "./contracts";
import { fileStore } from "./fileStore";

/** From this level on, the phone's recognizer hears files. */
const ANDROID_13 = 33;
/** The only sound that it understands for sure. */
const SOUND = { sampleRate: 16_000, channels: 1, bitDepth: 16 };

/** The converter holds all of it several times over, and a full memory would end the app. */
const MOST_AT_ONCE_MS = 60_000;
/** A recording can go on for a moment after its length was taken. */
const SPARE_MS = 1000;

interface SoundConverter {
  trimAudio(options: object): Promise<unknown>;
}
/** @siteed/audio-studio, whose script would also bring a recorder along. */
const converter = requireNativeModule<SoundConverter>("AudioStudio");

let canRecognize: boolean | undefined;

export const speech: SpeechToText | null = {
  canRecognize() {
    canRecognize ??= findRecognizer(); // asked for each voice message on the screen
    return canRecognize;
  },
  isAllowed: async () => (await recognizer.requestPermissionsAsync()).granted,
  installedLocales: async () => (await recognizer.getSupportedLocales({})).installedLocales,
  downloadModel: (locale) => recognizer.androidTriggerOfflineModelDownload({ locale }),

  async toSpeechWav(fileUri, durationMs) {
    // It writes among the documents, where nobody would clear away what is left behind.
    const outputFileName = "../cache/speech";
    const wav = fileStore.addressOf("cache/speech.wav");
    const outputFormat = { format: "wav", ...SOUND };
    try {
      await converter.trimAudio({
        ...{ fileUri, outputFileName, outputFormat },
        ...{ mode: "keep", ranges: piecesOf(durationMs) },
      });
      return wav;
    } catch (error) {
      fileStore.delete(wav);
      throw error;
    }
  },

  recognize(wav, lang, { onResult, onError, onEnd }) {
    const listeners = [
      recognizer.addListener("result", ({ results, isFinal }) =>
        onResult(results[0]?.transcript ?? "", isFinal),
      ),
      recognizer.addListener("error", ({ error, message }) => onError(error, message)),
      recognizer.addListener("end", () => {
        stopListening();
        onEnd();
      }),
    ];
    const stopListening = () => {
      for (const listener of listeners) listener.remove();
    };
    recognizer.start({
      lang,
      interimResults: true,
      continuous: true,
      maxAlternatives: 1,
      addsPunctuation: true,
      requiresOnDeviceRecognition: true,
      iosTaskHint: "dictation",
      audioSource: {
        uri: wav,
        sampleRate: SOUND.sampleRate,
        audioChannels: SOUND.channels,
        audioEncoding: AudioEncodingAndroid.ENCODING_PCM_16BIT,
      },
    });
    return () => {
      stopListening();
      recognizer.abort();
    };
  },
};

function findRecognizer(): boolean {
  if (Platform.OS !== "android" || Platform.Version < ANDROID_13) return false;
  try {
    return recognizer.supportsOnDeviceRecognition();
  } catch {
    return false;
  }
}

/** Of one length, so that the last one too has something in it when the recording is a little shorter than it says. */
function piecesOf(durationMs: number) {
  const count = Math.ceil(durationMs / MOST_AT_ONCE_MS);
  const startOf = (index: number) => Math.round((index * durationMs) / count);
  return Array.from({ length: count }, (_, index) => ({
    startTimeMs: startOf(index),
    endTimeMs: startOf(index + 1) + (index === count - 1 ? SPARE_MS : 0),
  }));
}
