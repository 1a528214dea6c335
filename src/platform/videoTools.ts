import { trimVideo } from "expo-trim-video";
import { getThumbnailAsync } from "expo-video-thumbnails";
import { getVideoMetaData, Video } from "react-native-compressor";
import { NoRoomError, type VideoTools } from "./fileContracts";
import { fileStore } from "./fileStore";

export const videoTools: VideoTools = {
  async thumbnail(uri) {
    const picture = await getThumbnailAsync(uri, { time: 0 });
    return { ...picture, durationMs: await durationOf(uri).catch(() => null) };
  },
  compress: (uri, onProgress) =>
    Video.compress(
      uri,
      // Left to itself, it makes 360p of everything.
      { compressionMethod: "auto", maxSize: 1280, minimumFileSizeForCompress: 0, progressDivider: 5 },
      onProgress,
    ),
  makesSmaller: true,
  canTrimVideos: true,
  async trimVideo(uri, startMs, endMs) {
    // It counts in seconds, and refuses a part that ends a millisecond after the video.
    const end = Math.min(endMs, await durationOf(uri)) / 1000;
    const { uri: part } = await trimVideo({ uri, start: startMs / 1000, end });
    if (await durationOf(part).catch(() => 0)) return part;
    // On a full disk it leaves an unfinished file, and takes that for a success.
    fileStore.delete(part);
    throw new NoRoomError();
  },
};

async function durationOf(uri: string): Promise<number> {
  const { duration } = await getVideoMetaData(uri);
  return Math.round(Number(duration) * 1000);
}
