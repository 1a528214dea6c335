import { JPEG_QUALITY, type VideoTools } from "./fileContracts";
import { blobAt, hold } from "./fileStore.web";

const LOADING_MS = 10_000;

export const videoTools: VideoTools = {
  async thumbnail(uri) {
    const address = URL.createObjectURL(await blobAt(uri));
    const video = document.createElement("video");
    try {
      video.muted = true;
      video.preload = "auto";
      video.src = address;
      await arrival(video, "loadeddata");
      const { videoWidth: width, videoHeight: height, duration } = video;
      const canvas = new OffscreenCanvas(width, height);
      canvas.getContext("2d")?.drawImage(video, 0, 0);
      const jpeg = await canvas.convertToBlob({ type: "image/jpeg", quality: JPEG_QUALITY });
      const durationMs = Number.isFinite(duration) ? Math.round(duration * 1000) : null;
      return { uri: hold(jpeg), width, height, durationMs };
    } finally {
      video.removeAttribute("src");
      URL.revokeObjectURL(address);
    }
  },
  compress: async () => null,
  makesSmaller: false,
  canTrimVideos: false,
  trimVideo: () => Promise.reject(new Error("Browsers don't cut videos")),
};

function arrival(video: HTMLVideoElement, event: "loadeddata") {
  return new Promise<void>((resolve, reject) => {
    video.addEventListener(event, () => resolve(), { once: true });
    video.addEventListener("error", () => reject(new Error("Not a video this browser plays")), {
      once: true,
    });
    setTimeout(() => reject(new Error("The video did not load")), LOADING_MS);
  });
}
