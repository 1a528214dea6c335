import type { LocalVideoTrack } from "livekit-client";
import { expect, test, vi } from "vitest";
import { restartCamera } from "./camera";

test("a camera that can't be turned round stays off when the call has ended meanwhile", async () => {
  const camera = {
    isStopped: false,
    mediaStreamTrack: {},
    restartTrack: vi.fn(async () => {
      camera.isStopped = true;
      throw new Error("The camera at the back is in use");
    }),
  };
  const track = camera as unknown as LocalVideoTrack;
  await expect(restartCamera(track, "environment")).rejects.toThrow();
  // Turning back to the front is what a caller might try after the failure. The track is stopped
  // by now, so restartTrack isn't called a second time.
  await restartCamera(track, "user");
  expect(camera.restartTrack).toHaveBeenCalledOnce();
});

test("a camera that is turned off while it turns round stays off", async () => {
  const turned = { stop: vi.fn() };
  const camera = {
    ...{ isStopped: false, isMuted: false, mediaStreamTrack: {} },
    // The restart brings a new capture although the track is muted, so that capture has to be
    // stopped.
    restartTrack: async () => Object.assign(camera, { isMuted: true, mediaStreamTrack: turned }),
  };
  await restartCamera(camera as unknown as LocalVideoTrack, "environment");
  expect(turned.stop).toHaveBeenCalled();
});
