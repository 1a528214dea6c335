/*
 * Runs the crash reporter against a local answering server and an in-memory database, checking
 * what gets scrubbed, kept and sent. `launch` gives each run its own modules, and the reports are
 * then read straight from the reporter's file. Most crashes are recorded as fatal, because a fatal
 * one starts no send timer and leaves the test to decide when sending happens.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import { openDatabase } from "../db/openDatabase";
import { kv } from "../db/schema/queues";
import { CrashReportsRequest } from "../model/account";
import { errorParts } from "./crashLog";
import { scrub } from "./scrub";
import { startAnsweringServer } from "./testing/answeringServer";

let server: Awaited<ReturnType<typeof startAnsweringServer>>;

beforeAll(async () => {
  server = await startAnsweringServer();
});
afterAll(() => server.close());
beforeEach(() => server.answer({ status: 204 }));

/** A fresh run of the app on a phone where somebody is signed in. */
async function launch({ crashReports = true, token = "mine" as string | null } = {}) {
  // The reporter keeps its fingerprints, count, timer and consent source in module variables. The
  // imports must follow this reset, or one test's crashes would use up the 20 of the next.
  vi.resetModules();
  const { setApiUrl } = await import("./serverAddress");
  const { setApiToken } = await import("./api");
  const { documents } = await import("../platform/files");
  const reporter = await import("./crashReports");
  await setApiUrl(server.url);
  setApiToken(token);

  const { db } = openDatabase(":memory:");
  db.insert(kv)
    .values({ key: "prefs", value: JSON.stringify({ crashReports }) })
    .run();
  // The reporter deletes its file when nothing is left, so a missing file reads as an empty list.
  const pending = () => JSON.parse(documents.read("crash-reports.json") ?? "[]");
  return { ...reporter, db, setApiToken, pending };
}

/**
 * The number goes into the message and so into the fingerprint. With `from` at 1, "Crash 0" is not
 * repeated and refused as a duplicate.
 */
function crashes(count: number, from = 0) {
  return Array.from({ length: count }, (_, index) => new Error(`Crash ${from + index}`));
}

test("reports no ids, secrets, addresses or keys", () => {
  const id = "01890A5D-ac96-774b-bcce-b302099a8057";
  const text = `chat${id} https://x.example/join?token=abc&page=2#key=de "ana.b+c@mail.example" ${"aB3_".repeat(12)}==`;
  expect(scrub(text)).toBe(
    'chat[id] https://x.example/join?token=[secret]&page=2#key=[secret] "[email]" [data]',
  );
  expect(errorParts({ text: "See you at eight" }).message).toBe("[object Object]");
  const hidden = new Error("Accounts can't be kept", { cause: new Error("Disk full") });
  expect(errorParts(hidden).message).toBe("Error: Accounts can't be kept, because of Disk full");
});

describe("recording", () => {
  test("keeps each crash once, at most 20 a launch, as the service takes them", async () => {
    const { recordCrash, setCrashScreen, readConsentFrom, db, pending } = await launch();
    readConsentFrom(db);
    setCrashScreen("/chat/01890a5d-ac96-774b-bcce-b302099a8057?k=secret");
    const [first] = crashes(1);
    recordCrash("js", first, true);
    recordCrash("js", first, true);
    expect(pending()).toMatchObject([
      { kind: "js", fatal: true, message: "Error: Crash 0", screen: "/chat/[id]" },
    ]);

    // 1500 characters go in. What stays is 999 of them and the ellipsis, 1000 in all.
    recordCrash("rejection", "x ".repeat(750), true);
    expect(pending()[1].message).toBe(`${"x ".repeat(500).slice(0, 999)}…`);
    // Two reports are in already, so 18 of these 30 are admitted.
    for (const crash of crashes(30, 1)) recordCrash("render", crash, true);
    expect(pending()).toHaveLength(20);
    expect(CrashReportsRequest.safeParse({ reports: pending().slice(0, 10) }).error).toBeUndefined();
  });

  test("stops at the user's no, also before the preferences are loaded", async () => {
    const { recordCrash, sendCrashReports, readConsentFrom, db, pending } = await launch({
      crashReports: false,
    });
    recordCrash("js", crashes(1)[0], true);
    await sendCrashReports();
    expect([pending().length, server.seen.length]).toEqual([1, 0]); // Nobody could tell yet.

    // From here the answer is a definite no: the next crash is not added, and sending empties the
    // file without a request.
    readConsentFrom(db);
    recordCrash("js", crashes(1, 1)[0], true);
    expect(pending()).toHaveLength(1);
    await sendCrashReports();
    expect([pending().length, server.seen.length]).toEqual([0, 0]);
  });
});

describe("sending", () => {
  test("waits for a sign-in, and goes on after a batch that is refused for good", async () => {
    const { recordCrash, sendCrashReports, readConsentFrom, db, setApiToken, pending } = await launch({
      token: null,
    });
    readConsentFrom(db);
    for (const crash of crashes(15)) recordCrash("js", crash, true);
    await sendCrashReports();
    expect([pending().length, server.seen.length]).toEqual([15, 0]);

    setApiToken("mine");
    // Of 15 reports, the first ten go out and are dropped on 413. The 500 ends the run with five
    // left.
    server.answer({ status: 413 }, { status: 500 });
    // The second call joins the first one's run, so the server sees two requests and not more.
    await Promise.all([sendCrashReports(), sendCrashReports()]);
    expect([pending().length, server.seen.length]).toEqual([5, 2]);

    server.answer({ status: 204 });
    await sendCrashReports();
    expect(pending()).toEqual([]);
  });

  test("follows ten seconds after a crash that the app survived", async () => {
    const { recordCrash, readConsentFrom, db } = await launch();
    readConsentFrom(db);
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    const [first, second, fatal] = crashes(3);
    recordCrash("js", first, false);
    vi.advanceTimersByTime(9000);
    // This restarts the ten seconds at second 9, so sending is due at 19. The fatal crash after it
    // neither sets nor clears the timer.
    recordCrash("js", second, false);
    recordCrash("js", fatal, true);
    vi.advanceTimersByTime(9000);
    expect(server.seen).toEqual([]);
    vi.advanceTimersByTime(1000);
    vi.useRealTimers();
    await vi.waitFor(() => expect(server.seen).toMatchObject([{ body: { reports: { length: 3 } } }]));
  });
});
