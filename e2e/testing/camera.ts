import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Locator } from "playwright-core";

/** The one camera that all phones of a browser share. It shows a film, read from its file whenever the camera starts. */
export function createCamera() {
  const folder = mkdtempSync(join(tmpdir(), "tolvex-camera-"));
  const film = join(folder, "film.mjpeg");
  return {
    browserArgs: [
      "--use-fake-ui-for-media-stream", // answers the question whether a page may use it
      "--use-fake-device-for-media-stream",
      `--use-file-for-fake-video-capture=${film}`,
    ],

    async pointAt(sight: Locator) {
      await sight.screenshot({ path: film, type: "jpeg", quality: 100 }); // one picture makes a film
    },

    remove: () => rmSync(folder, { recursive: true }),
  };
}
