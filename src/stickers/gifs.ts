import { create } from "zustand";
import { ApiError } from "../foundation/api";
import { api } from "../foundation/endpoints";
import { apiUrl } from "../foundation/serverAddress";
import { mediaHeaders } from "../media-pipeline/mediaAddress";
import { outgoingFile, type StagedFile } from "../media-pipeline/outgoingFile";
import { dropTemp, stageForUpload } from "../media-pipeline/staging";
import { fetchFile } from "../media-pipeline/transfer";
import { uuidv7 } from "../model/ids";
import type { GifPicture, GifsResponse, GifView } from "../model/media";
import { PASSING } from "../platform/fileContracts";
import { fileStore } from "../platform/fileStore";

interface GifsStore {
  /** Whether the service has any; null until it has said so. */
  available: boolean | null;
  /** The first page without a search. */
  trending: GifsResponse | null;
}

const UNKNOWN: GifsStore = { available: null, trending: null };

export const useGifsStore = create<GifsStore>()(() => UNKNOWN);

/** The service that was asked last. */
let asked: string | null = null;
let isAsking = false;

/** Asks the service once whether it has GIFs; again only after a failure, or when it is another service. */
export async function checkGifs() {
  const server = apiUrl();
  if (asked !== server) useGifsStore.setState(UNKNOWN);
  else if (isAsking || useGifsStore.getState().available !== null) return;
  asked = server;
  isAsking = true;
  const answer = await api.gifs.list({}).then(
    (trending) => ({ available: true, trending }),
    (error) => (error instanceof ApiError && error.code === "not_configured" ? { available: false } : {}),
  );
  if (asked !== server) return;
  isAsking = false;
  useGifsStore.setState(answer);
}

/** What an image view needs to show it. */
export function gifSource({ path }: GifPicture) {
  // Anything else could make the address that of another server, which must not get the token.
  return { uri: apiUrl() + (path.startsWith("/") ? path : "/"), headers: mediaHeaders() };
}

/** Fetches the full picture and lays it ready for its upload. */
export async function stageGif({ full }: GifView): Promise<StagedFile> {
  const placeholderId = uuidv7();
  const downloaded = `${PASSING}/gif-${placeholderId}.webp`;
  const { uri, headers } = gifSource(full);
  try {
    await fetchFile(uri, headers, downloaded);
    return {
      ...{ kind: "moving", placeholderId, mime: "image/webp", width: full.width, height: full.height },
      size: fileStore.size(downloaded) ?? 0,
      uri: stageForUpload(downloaded, placeholderId),
    };
  } finally {
    dropTemp(downloaded);
  }
}

/** What to send for it. */
export function gifMessage(gif: StagedFile) {
  const { attachment, upload } = outgoingFile(gif);
  return {
    kind: "image" as const,
    content: { type: "image", gif: true, attachments: [attachment] },
    attachments: [upload],
  };
}

/** Two columns of about the same height, in the order of the page. */
export function gifColumns(gifs: readonly GifView[]): [GifView[], GifView[]] {
  const columns: [GifView[], GifView[]] = [[], []];
  const heights = [0, 0];
  for (const gif of gifs) {
    const shorter = heights[1] < heights[0] ? 1 : 0;
    columns[shorter].push(gif);
    heights[shorter] += gif.preview.height / gif.preview.width;
  }
  return columns;
}
