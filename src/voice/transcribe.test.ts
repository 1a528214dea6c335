/*
 * Tests the choice of a locale, the queue of recordings, the time limit and the way from a voice
 * message to its stored transcript. A fake recognizer keeps the events of each run, and the tests
 * play its part by calling them. The queue lives in the module and outlasts a test, so each run
 * has to end before the next test can get its own.
 */
import { eq } from "drizzle-orm";
import { beforeEach, expect, test, vi } from "vitest";
import { openDatabase } from "../db/openDatabase";
import { messages } from "../db/schema/chats";
import { addChat, addMessage } from "../db/testing/rows";
import { fileExists } from "../media-pipeline/staging";
import { writeFile } from "../media-pipeline/testing/files";
import type { SpeechEvents, SpeechToText } from "../platform/contracts";
import { useToastStore } from "../ui/toast";
import { pickLocale, transcribe } from "./transcribe";
import { transcribeNote } from "./transcribeNote";

let wav: string;
let runs: { locale: string; events: SpeechEvents }[];
let speech: SpeechToText;

beforeEach(async () => {
  wav = await writeFile("cache/speech.wav", "sound");
  runs = [];
  speech = {
    canRecognize: () => true,
    isAllowed: async () => true,
    // One is spelled with an underscore, as some phones do it. The test below expects it back as
    // it is spelled here.
    installedLocales: async () => ["de-DE", "en_GB"],
    downloadModel: vi.fn(async () => {}),
    toSpeechWav: async () => wav,
    recognize(_wav, locale, events) {
      runs.push({ locale, events });
      return () => {};
    },
  };
});

/**
 * A run starts only after several awaited steps, so its start has to be waited for.
 */
const started = (count: number) => vi.waitFor(() => expect(runs).toHaveLength(count));

// The order of languages comes before exactness: es-ES takes es-US, although en-US would match
// exactly. Where nothing fits, as for fr-FR and it-IT, the first wanted one is kept.
test.each([
  [["es-ES", "en-US"], ["en-US", "es-US"], "es-US"],
  [["en_GB"], ["en-gb"], "en-gb"],
  [[], ["en-US"], "en-US"],
  [["fr-FR", "it-IT"], ["de-DE"], "fr-FR"],
])("somebody who reads %j, with %j installed, is heard in %s", (wanted, installed, locale) => {
  expect(pickLocale(wanted, installed)).toBe(locale);
});

test("one recording after the other is heard, and a failed one holds up none", async () => {
  const first = transcribe(speech, "a", 5000);
  const second = transcribe(speech, "b", null);
  // Attached before the run fails, so that the rejection has a handler from the start.
  const failure = expect(first).rejects.toMatchObject({ problem: "nothing" });
  await started(1);
  expect(runs[0].locale).toBe("en_GB");
  runs[0].events.onError("no-speech");
  await failure;
  expect(fileExists(wav)).toBe(false);
  await started(2);
  const { events } = runs[1];
  // The final "See  you" replaces this one, and the unfinished "soon " is added to it. Spaces are
  // collapsed at the end.
  events.onResult("See", false);
  events.onResult("See  you", true);
  events.onResult("soon ", false);
  events.onError("network"); // what was understood until then counts
  expect(await second).toBe("See you soon");
});

test("a recognizer that never ends is given up", async () => {
  vi.useFakeTimers();
  // Twice 20 s and 15 s more are 55 s, above the least time of 30 s. So it still runs after 54.9 s
  // and is over after 55.1 s. The fake clock has to be in place before the limit is set.
  const outcome = expect(transcribe(speech, "a", 20_000)).rejects.toThrow("Took too long");
  await vi.advanceTimersByTimeAsync(54_900);
  expect(fileExists(wav)).toBe(true);
  await vi.advanceTimersByTimeAsync(200);
  vi.useRealTimers();
  await outcome;
});

test("without its language, the phone gets it for the next time", async () => {
  speech.installedLocales = async () => ["de-DE"];
  await expect(transcribe(speech, "a", null)).rejects.toMatchObject({ problem: "language" });
  expect(speech.downloadModel).toHaveBeenCalledWith("en-US");
});

// The second row marks the message as deleted while it is being heard: the update then matches no
// row, and no error is shown.
test.each([
  ["there", null, "Hello"],
  ["deleted meanwhile", 1, null],
])("a voice message that is %s: two taps hear it once", async (_what, deletedAt, transcript) => {
  const { db } = openDatabase(":memory:");
  addChat(db, "chat");
  const content = { attachments: [{ blobId: "b", mime: "audio/mp4", localUri: wav }] };
  addMessage(db, "m1", 1, { kind: "audio", content });
  // The first call marks the message before it waits for anything, so the second finds the mark
  // and returns.
  const writing = [1, 2].map(() => transcribeNote(db, { id: "m1", content }, speech));
  await started(1);
  db.update(messages).set({ deletedAt }).where(eq(messages.id, "m1")).run();
  runs[0].events.onResult("Hello", true);
  // A final result alone doesn't settle the run, the end does.
  runs[0].events.onEnd();
  await Promise.all(writing);
  expect([db.select().from(messages).get()?.transcript, runs.length]).toEqual([transcript, 1]);
  expect(useToastStore.getState().message).toBeNull();
});
