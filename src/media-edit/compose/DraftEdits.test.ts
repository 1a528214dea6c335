/*
 * Checks how DraftEdits keeps the drafts, their rendered pictures and the files in the cache in
 * step. Most tests start from onePhoto, whose renderer only queues what it is asked for, so that
 * each test decides when a picture succeeds or fails and what happens in between. The drafts are
 * then compared with the cache, where a leftover file would show up by name.
 */
import { beforeEach, expect, test } from "vitest";
import type { PhotoEdit } from "../../media-pipeline/photoEdit";
import { fileExists } from "../../media-pipeline/staging";
import { writeFile } from "../../media-pipeline/testing/files";
import { fileStore } from "../../platform/fileStore";
import { DraftEdits } from "./DraftEdits";
import { currentRender, type PhotoDraft, shownPhoto } from "./drafts";

/**
 * Sorted, so that the comparisons don't depend on the order in which the store lists its files.
 */
const cached = () =>
  fileStore
    .list("cache")
    .map(({ name }) => name)
    .sort();

beforeEach(() => fileStore.delete("cache"));

/** One photo, whose pictures are made when the test says so. */
async function onePhoto() {
  const uri = await writeFile("cache/picked.jpg", "");
  const asked: { edit: PhotoEdit; finish(): Promise<void>; fail(): void }[] = [];
  const edits = new DraftEdits(
    (_place, edit) =>
      new Promise((resolve, reject) => {
        // The file is named after the rotation it was asked for, so a render at 270 degrees leaves
        // 270.jpg and can be told from the others.
        asked.push({
          edit,
          finish: async () =>
            resolve({ uri: await writeFile(`cache/${edit.rotation}.jpg`, ""), width: 30, height: 40 }),
          fail: () => reject(new Error("No picture")),
        });
      }),
  );
  await edits.take(1, async (onReady) =>
    onReady({ kind: "image", uri, mime: "image/jpeg", width: 40, height: 30 }),
  );
  // Reads the store anew at each call, because a draft held from before an edit would show the old
  // state.
  const draft = () => edits.store.getState()[0] as PhotoDraft;
  const { key } = draft();
  return { edits, draft, key, asked };
}

async function shifted<Item>(list: Item[]): Promise<Item> {
  // A request may reach the queue some time after the edit, so this waits for one before taking
  // the oldest.
  await expect.poll(() => list.length).toBeGreaterThan(0);
  return list.shift()!;
}

test("of quick turns only the last one is seen, and its picture is the only one that stays", async () => {
  const { edits, draft, key, asked } = await onePhoto();
  const turns = [edits.turn(key)];
  const first = await shifted(asked);
  // The rotation is at 270 after three turns while the picture for 90 is still being made. The
  // next request is for 270 right away; 180 is skipped.
  turns.push(edits.turn(key), edits.turn(key));
  expect(draft().edit.rotation).toBe(270);
  await first.finish();
  const last = await shifted(asked);
  expect(last.edit.rotation).toBe(270);
  await last.finish();
  await Promise.all(turns);
  expect(currentRender(draft())?.uri).toMatch(/270/);
  expect(cached()).toEqual(["270.jpg", "picked.jpg"]);

  // The fourth turn makes 360, which is no rotation at all. It ends without a request to the
  // renderer, and the file for 270 goes.
  await edits.turn(key);
  expect(shownPhoto(draft())).toBe(draft().picked);
  expect(cached()).toEqual(["picked.jpg"]);
});

test("an edit that can't be drawn goes back to what is seen", async () => {
  const { edits, draft, key, asked } = await onePhoto();
  const turned = edits.turn(key);
  await (await shifted(asked)).finish();
  await turned;
  const { edit } = draft();

  // This turn fails only after the crop has overtaken it, so its promise resolves: the failure no
  // longer matters to anyone. The crop is the newest edit, and its failure does reach the caller.
  const overtaken = edits.turn(key);
  const failing = await shifted(asked);
  const newest = edits.crop(key, { x: 0, y: 0, w: 0.5, h: 1 });
  failing.fail();
  await overtaken;
  // The expectation is attached before the failure is set off, or the rejection could go
  // unhandled.
  const refused = expect(newest).rejects.toThrow("No picture");
  (await shifted(asked)).fail();
  await refused;
  // It has to be the very object from before, the last edit that has a picture, and not just an
  // equal one.
  expect(draft().edit).toBe(edit);
  expect(currentRender(draft())).not.toBeNull();
});

test.each([
  ["removed", (edits: DraftEdits, key: string) => edits.remove(key)],
  ["closed", (edits: DraftEdits) => edits.removeAll()],
])("a picture that comes after its photo was %s is thrown away", async (_case, end) => {
  const { edits, key, asked } = await onePhoto();
  const turned = edits.turn(key);
  const late = await shifted(asked);
  // The photo goes while its picture is still being made. The empty cache at the end shows that
  // the picked file went as well as the late one.
  end(edits, key);
  await late.finish();
  await turned;
  expect(cached()).toEqual([]);
});

test("a drawn photo takes the place of the picked one, unless that is gone", async () => {
  const { edits, draft, key, asked } = await onePhoto();
  const turned = edits.turn(key);
  await (await shifted(asked)).finish();
  await turned;
  const drawn = async (name: string) => ({
    ...({ kind: "image", mime: "image/jpeg", width: 30, height: 40 } as const),
    uri: await writeFile(`cache/${name}`, ""),
  });
  // The drawing becomes the new starting point: same key, rotation back to 0, no render. Both the
  // picked file and the turned one leave the cache.
  edits.replace(key, await drawn("drawn.jpg"));
  expect(draft()).toMatchObject({ key, edit: { rotation: 0 }, rendered: null });
  expect(fileExists(shownPhoto(draft()).uri)).toBe(true);
  expect(cached()).toEqual(["drawn.jpg"]);

  edits.removeAll();
  // No draft has this key any more, so the file handed in is deleted instead of being left behind.
  edits.replace(key, await drawn("late.jpg"));
  expect(cached()).toEqual([]);
});

test("what gets ready after the composer was closed is thrown away, and what can't be read is waited for no longer", async () => {
  const edits = new DraftEdits();
  const photo = async (name: string) => ({
    ...({ kind: "image", mime: "image/jpeg", width: 40, height: 30 } as const),
    uri: await writeFile(`cache/${name}`, ""),
  });
  const counts: number[] = [];
  edits.coming.subscribe((count) => counts.push(count));
  // Three are announced but only two arrive. The count falls to 2 and 1 with them, closing in
  // between doesn't change it, and the end of the take brings it to 0 for the one that never came.
  await edits.take(3, async (onReady) => {
    onReady(await photo("early.jpg"));
    edits.removeAll();
    onReady(await photo("late.jpg"));
  });
  expect([counts, edits.store.getState(), cached()]).toEqual([[3, 2, 1, 0], [], []]);
});
