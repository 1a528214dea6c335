import type { VideoTools } from "./fileContracts";

export const videoTools: VideoTools = {
  thumbnail: refuse,
  compress: refuse,
  makesSmaller: true,
  canTrimVideos: false,
  trimVideo: refuse,
};

async function refuse(): Promise<never> {
  throw new Error("Nothing reads videos here");
}
