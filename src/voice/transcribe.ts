import type { SpeechToText } from "../platform/contracts";
import { device } from "../platform/device";
import { fileStore } from "../platform/fileStore";

export type TranscribeProblem = "permission" | "language" | "nothing" | "failed";

export class TranscribeError extends Error {
  constructor(
    readonly problem: TranscribeProblem,
    message: string = problem,
  ) {
    super(message);
  }
}

const FALLBACK_LOCALE = "en-US";
const USUAL_LENGTH_MS = 60_000;
const LEAST_TIME_MS = 30_000;

/** Ended, well or not, once the recognizer is free. */
let lastRun: Promise<unknown> = Promise.resolve();

/** What was said in a recording. The recognizer hears one at a time. */
export function transcribe(
  speech: SpeechToText,
  address: string,
  durationMs: number | null,
): Promise<string> {
  const run = lastRun.then(() => listenTo(speech, address, durationMs ?? USUAL_LENGTH_MS));
  lastRun = run.catch(() => {});
  return run;
}

async function listenTo(speech: SpeechToText, address: string, durationMs: number): Promise<string> {
  if (!(await speech.isAllowed())) throw new TranscribeError("permission");
  const installed = await speech.installedLocales();
  const locale = pickLocale(
    device.locales().map(({ tag }) => tag),
    installed,
  );
  if (!hasModelFor(locale, installed)) {
    // Not waited for: it can take minutes. The next try asks for it again.
    speech.downloadModel(locale).catch(() => {});
    throw new TranscribeError("language");
  }
  const wav = await speech.toSpeechWav(address, durationMs);
  try {
    return await recognize(speech, wav, locale, Math.max(LEAST_TIME_MS, 2 * durationMs + 15_000));
  } finally {
    deleteQuietly(wav);
  }
}

/** The first of the person's languages that is installed, as exactly as can be. */
export function pickLocale(wanted: readonly string[], installed: readonly string[]): string {
  const candidates = wanted.length > 0 ? wanted : [FALLBACK_LOCALE];
  for (const candidate of candidates) {
    const found =
      installed.find((other) => tagOf(other) === tagOf(candidate)) ??
      installed.find((other) => primaryOf(other) === primaryOf(candidate));
    if (found) return found;
  }
  return candidates[0];
}

/** Models are made for a language, not for a country. */
function hasModelFor(locale: string, installed: readonly string[]): boolean {
  return installed.some((other) => primaryOf(other) === primaryOf(locale));
}

const PROBLEMS: Readonly<Record<string, TranscribeProblem>> = {
  "not-allowed": "permission",
  "no-speech": "nothing",
  "speech-timeout": "nothing",
  "language-not-supported": "language",
};

/** Whatever was understood counts, also when it ends badly. */
function recognize(speech: SpeechToText, wav: string, locale: string, timeMs: number): Promise<string> {
  return new Promise((resolve, reject) => {
    const finished: string[] = [];
    let latest = "";
    let isOver = false;
    const end = (failure = new TranscribeError("nothing")) => {
      if (isOver) return;
      isOver = true;
      clearTimeout(limit);
      const text = [...finished, latest].join(" ").replace(/\s+/g, " ").trim();
      if (text) resolve(text);
      else reject(failure);
    };
    const limit = setTimeout(() => {
      stop?.();
      end(new TranscribeError("failed", "Took too long"));
    }, timeMs);
    let stop: (() => void) | undefined;
    try {
      stop = speech.recognize(wav, locale, {
        onResult(text, isFinal) {
          if (isOver) return;
          latest = isFinal ? "" : text.trim();
          if (isFinal) finished.push(text);
        },
        onError: (code, message) => end(new TranscribeError(PROBLEMS[code] ?? "failed", message)),
        onEnd: () => end(),
      });
    } catch (error) {
      clearTimeout(limit);
      reject(error);
    }
  });
}

function deleteQuietly(wav: string) {
  try {
    fileStore.delete(wav);
  } catch {
    // It lies in the cache, which the system clears.
  }
}

function tagOf(locale: string): string {
  return locale.replace("_", "-").toLowerCase();
}

function primaryOf(locale: string): string {
  return tagOf(locale).split("-", 1)[0];
}
