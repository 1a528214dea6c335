/*
 * Fills passing, kept and foreign folders with empty files and checks which of them clearPassing
 * removes.
 */
import { expect, test } from "vitest";
import { fileStore } from "../platform/fileStore";
import { foldersOf } from "./accountFolders";
import { clearPassing } from "./passingFiles";
import { OUTBOX } from "./staging";
import { writeFile } from "./testing/files";

test("only what was on its way goes: not what waits for its upload, nor other accounts' files", async () => {
  const picked = "cache/ImagePicker/photo.jpg";
  const others = ["cache/passing/drawn.jpg", "cache/Audio/note.m4a", "cache/smaller.mp4"];
  const kept = [
    ...[
      `documents/${OUTBOX}/film.mp4`,
      `${foldersOf().opened}/a.jpg`,
      `${foldersOf("second").files}/a/b.pdf`,
    ],
    ...["cache/image_manager_disk_cache/a.0", "cache/ExponentAsset-1.ttf"],
  ];
  for (const place of [picked, ...others, ...kept]) await writeFile(place, "");
  // An empty file has size 0, so only null means that it is gone.
  const left = () => [picked, ...others, ...kept].filter((place) => fileStore.size(place) !== null);
  // The sparing call has to come first, as the plain one takes the picked photo as well.
  clearPassing({ exceptPicked: true });
  expect(left()).toEqual([picked, ...kept]);
  clearPassing();
  expect(left()).toEqual(kept);
});
