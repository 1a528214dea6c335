import {
  getCameraPermissionsAsync,
  type ImagePickerAsset,
  type ImagePickerOptions,
  launchCameraAsync,
  launchImageLibraryAsync,
  requestCameraPermissionsAsync,
} from "expo-image-picker";
import { errorMessage } from "../foundation/errorMessage";
import { t } from "../foundation/i18n";
import { movingPictureMime } from "../media-pipeline/movingPicture";
import type { PickedMedia } from "../media-pipeline/pickedMedia";
import {
  type PreparedImage,
  prepareImage,
  STANDARD_IMAGE_EDGE,
  THUMB_EDGE,
} from "../media-pipeline/prepareImage";
import { dropTemp } from "../media-pipeline/staging";
import { forgetPlace } from "../media-pipeline/whereabouts/forgetPlace";
import { LIMITS } from "../model/limits";
import { appSettings } from "../platform/appSettings";
import { adopt } from "../platform/pickedFile";
import { pictureScaler } from "../platform/pictureScaler";
import { videoTools } from "../platform/videoTools";
import { ask, tell } from "../ui/ask";
import { askIfNeeded } from "../ui/prompts";
import { whenSheetsSettled } from "../ui/sheets";
import { withCameraFor } from "./cameraChat";
import { showCopying } from "./showCopying";

export type { ImagePickerAsset } from "expo-image-picker";

const LONGEST_VIDEO_S = 180;
const AS_TAKEN: ImagePickerOptions = { quality: 1, exif: false };

/** Nothing when the person changes their mind. */
export async function pickFromLibrary(): Promise<readonly ImagePickerAsset[]> {
  await whenSheetsSettled();
  const picking = launchImageLibraryAsync({
    ...AS_TAKEN,
    mediaTypes: ["images", "videos"],
    videoMaxDuration: LONGEST_VIDEO_S,
    allowsMultipleSelection: true,
    selectionLimit: LIMITS.MAX_ATTACHMENTS_PER_MESSAGE,
    orderedSelection: true,
  });
  const { assets } = await showCopying(picking);
  // Browsers let people choose more: those go out in several messages.
  return assets ?? [];
}

/** Asked for both, Android's camera takes photos only, so the person says first what it is to be. */
export async function captureWithCamera(conversationId: string): Promise<readonly ImagePickerAsset[]> {
  await whenSheetsSettled();
  const wanted = await ask({
    title: t("Camera"),
    buttons: [
      { key: "images", label: t("Photo") },
      { key: "videos", label: t("Video") },
      { key: "cancel", label: t("Cancel"), style: "cancel" },
    ],
  });
  if (wanted === null || wanted === "cancel" || !(await cameraAllowed())) return [];
  const { assets } = await withCameraFor(conversationId, () =>
    showCopying(launchCameraAsync({ ...AS_TAKEN, mediaTypes: [wanted], videoMaxDuration: LONGEST_VIDEO_S })),
  );
  return assets ?? [];
}

/** One photo by itself: for a moment, a receipt or a sticker. */
export async function pickMomentPhoto(source: "camera" | "library"): Promise<PickedMedia | null> {
  await whenSheetsSettled();
  if (source === "camera" && !(await cameraAllowed())) return null;
  const launch = source === "camera" ? launchCameraAsync : launchImageLibraryAsync;
  const { assets } = await launch({ ...AS_TAKEN, mediaTypes: ["images"] });
  if (!assets?.[0]) return null;
  adopt(assets[0]);
  const { uri } = assets[0];
  const photo = await prepareImage(uri).finally(() => dropTemp(uri));
  return { ...photo, isTaken: source === "camera" };
}

const AVATAR_EDGE = 512;
const COVER_WIDTH = 1600;
const COVER_QUALITY = 0.82;

/** A square photo of the person's choice, for a profile or a group. Null when they choose none. */
export function pickAvatar(): Promise<PreparedImage | null> {
  return pickCut([1, 1], AVATAR_EDGE);
}

/** A wide one, for the head of a profile. */
export function pickCover(): Promise<PreparedImage | null> {
  return pickCut([16, 9], COVER_WIDTH, COVER_QUALITY);
}

async function pickCut(
  aspect: [number, number],
  width: number,
  quality?: number,
): Promise<PreparedImage | null> {
  await whenSheetsSettled();
  const { assets } = await launchImageLibraryAsync({
    ...AS_TAKEN,
    mediaTypes: ["images"],
    allowsEditing: true,
    aspect,
  });
  const picked = assets?.[0];
  if (!picked) return null;
  // Browsers have no step for cutting it to shape.
  const height = Math.round((width * aspect[1]) / aspect[0]);
  const photo = await pictureScaler.toShape(picked.uri, width, height, quality);
  dropTemp(picked.uri);
  return { kind: "image", mime: "image/jpeg", ...photo };
}

/** Hands on one after the other as it gets ready. Of those that can't be read, the person is told at the end. */
export async function prepareAssets(
  assets: readonly ImagePickerAsset[],
  onReady: (item: PickedMedia) => void,
): Promise<void> {
  const problems: unknown[] = [];
  // Each decoded photo takes tens of megabytes.
  for (const asset of assets) {
    adopt(asset);
    try {
      onReady(asset.type === "video" ? await prepareVideo(asset) : await preparePicked(asset));
    } catch (error) {
      problems.push(error);
      dropTemp(asset.uri);
    }
  }
  if (problems.length > 0) void tell(t("Could not open the photo"), errorMessage(problems[0]));
}

async function prepareVideo({ uri, mimeType, width, height, duration }: ImagePickerAsset) {
  // The upload does this too, but by then the person may be watching it, and browsers make a new file.
  await forgetPlace(uri).catch(() => {});
  const video = await withThumbnail(uri, null);
  return {
    ...video,
    // In browsers the picker counts in seconds.
    durationMs: video.durationMs ?? duration ?? null,
    mime: mimeType ?? "video/mp4",
    width: width || video.width,
    height: height || video.height,
  };
}

/** Without a picture where none can be made of it. */
export async function withThumbnail(uri: string, knownMs: number | null) {
  const still = await videoTools.thumbnail(uri).catch(() => null);
  // It goes to everybody who scrolls past, and the still is as large as the film.
  const thumb = still && (await prepareImage(still.uri, THUMB_EDGE).catch(() => null));
  if (still) dropTemp(still.uri);
  return {
    kind: "video",
    uri,
    durationMs: knownMs ?? still?.durationMs ?? null,
    thumbUri: thumb?.uri ?? null,
    thumbWidth: thumb?.width ?? null,
    thumbHeight: thumb?.height ?? null,
    width: still?.width ?? null,
    height: still?.height ?? null,
  } as const;
}

async function preparePicked({ uri, width, height }: ImagePickerAsset): Promise<PickedMedia> {
  const moving = await movingPictureMime(uri).catch(() => null); // what can't be read fails below
  if (moving) return { kind: "image", uri, mime: moving, width, height, isMoving: true };
  const photo = await prepareImage(uri);
  // Kept for the choice to send it in HD.
  if (Math.max(width, height) > STANDARD_IMAGE_EDGE) return { ...photo, original: { uri, width, height } };
  dropTemp(uri);
  return photo;
}

async function cameraAllowed(): Promise<boolean> {
  const { granted } = await askIfNeeded(getCameraPermissionsAsync, requestCameraPermissionsAsync);
  if (granted) return true;
  const { open } = appSettings;
  const answer = await ask({
    title: t("Camera needed"),
    message: t("Allow camera access for Tolvex to take a photo."),
    buttons: [
      { key: "later", label: t("Not now"), style: "cancel" },
      ...(open ? [{ key: "open", label: t("Open Settings") }] : []),
    ],
  });
  if (answer === "open") open?.();
  return false;
}
