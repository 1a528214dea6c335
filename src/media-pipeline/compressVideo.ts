import { videoTools } from "../platform/videoTools";
import { resolveStaged, stageForUpload } from "./staging";

/** Makes a staged video smaller. Answers the staged copy, or null when the video has to go as it is. */
export async function compressVideo(
  staged: string,
  uploadId: string,
  onProgress: (fraction: number) => void,
): Promise<string | null> {
  const source = resolveStaged(staged);
  const smaller = await videoTools.compress(source, onProgress);
  return smaller && smaller !== source ? stageForUpload(smaller, `${uploadId}-small`) : null;
}
