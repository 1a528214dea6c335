import { trimVideo } from "expo-trim-video";
import { getThumbnailAsync } from "expo-video-thumbnails";
import { getVideoMetaData, Video } from "react-native-compressor";
import type { VideoTools } from "./fileContracts";

export const videoTools: VideoTools = {
  async thumbnail(uri) {
    const picture = await getThumbnailAsync(uri, { time: 0 });
    const { duration } = await getVideoMetaData(uri).catch(() => ({ duration: null }));
    return { ...picture, durationMs: duration === null ? null : Math.round(Number(duration) * 1000) };
  },
  compress: (uri, onProgress) =>
    Video.compress(
      uri,
      { compressionMethod: "auto", minimumFileSizeForCompress: 0, progressDivider: 5 },
      onProgress,
    ),
  canTrim: true,
  // In seconds.
  trim: async (uri, startMs, endMs) =>
    (await trimVideo({ uri, start: startMs / 1000, end: endMs / 1000 })).uri,
};
