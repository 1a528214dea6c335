import { PASSING } from "../platform/fileContracts";
import { fileStore } from "../platform/fileStore";

/**
 * Where libraries leave their copies of what people pick, take, cut and record. No setting of theirs changes it; it
 * stands in their Android sources.
 */
const LIBRARIES = [
  "Audio",
  "Camera",
  "DocumentPicker",
  "ImageManipulator",
  "VideoThumbnails",
  "thumbnails",
  "trimmed_videos",
];
const PICKER = "ImagePicker";
/** Some lie in no folder at all, beside the app's own sounds and fonts. */
const OF_THE_APP = /^ExponentAsset-/;

/**
 * Deletes what was on its way when the app ended: at each start, and when an account leaves the phone. What waits for
 * its upload lies among the staged files, and stays.
 */
export function clearPassing({ exceptPicked = false } = {}) {
  const folders = [...LIBRARIES, ...(exceptPicked ? [] : [PICKER])].map((name) => `cache/${name}`);
  for (const folder of [PASSING, ...folders]) {
    attempt(() => {
      // The folders themselves stay: a library may have looked for its own already.
      for (const { name } of fileStore.list(folder)) attempt(() => fileStore.delete(`${folder}/${name}`));
    });
  }
  attempt(() => {
    const names = fileStore.names("cache").filter((name) => !OF_THE_APP.test(name));
    for (const name of names) attempt(() => fileStore.delete(`cache/${name}`));
  });
}

/** One file that can't be deleted keeps neither the others here nor the app from starting. */
function attempt(work: () => void) {
  try {
    work();
  } catch {
    // The next start tries again.
  }
}
