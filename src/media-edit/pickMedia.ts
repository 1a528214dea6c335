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
import type { PickedMedia } from "../media-pipeline/pickedMedia";
import { type PreparedImage, prepareImage, STANDARD_IMAGE_EDGE } from "../media-pipeline/prepareImage";
import { dropTemp } from "../media-pipeline/staging";
import { LIMITS } from "../model/limits";
import { appSettings } from "../platform/appSettings";
import { adopt } from "../platform/pickedFile";
import { pictureScaler } from "../platform/pictureScaler";
import { videoTools } from "../platform/videoTools";
import { ask, tell } from "../ui/ask";
import { askIfNeeded } from "../ui/prompts";
import { whenSheetsSettled } from "../ui/sheets";

interface PickOptions {
  /** Also keeps photos as they were picked, for sending them in HD. */
  keepOriginals?: boolean;
}

const LONGEST_VIDEO_S = 180;
const AS_TAKEN: ImagePickerOptions = { quality: 1, exif: false };
const ANY_MEDIA: ImagePickerOptions = {
  ...AS_TAKEN,
  mediaTypes: ["images", "videos"],
  videoMaxDuration: LONGEST_VIDEO_S,
};

/** Nothing when the person changes their mind. */
export async function pickFromLibrary(options?: PickOptions): Promise<PickedMedia[]> {
  await whenSheetsSettled();
  const { assets } = await launchImageLibraryAsync({
    ...ANY_MEDIA,
    allowsMultipleSelection: true,
    selectionLimit: LIMITS.MAX_ATTACHMENTS_PER_MESSAGE,
    orderedSelection: true,
  });
  // Browsers let people choose more: those go out in several messages.
  return prepareAssets(assets ?? [], options);
}

export async function captureWithCamera(options?: PickOptions): Promise<PickedMedia[]> {
  await whenSheetsSettled();
  if (!(await cameraAllowed())) return [];
  const { assets } = await launchCameraAsync(ANY_MEDIA);
  return prepareAssets(assets ?? [], options);
}

/** One photo by itself: for a moment, a receipt or a sticker. */
export async function pickMomentPhoto(source: "camera" | "library"): Promise<PickedMedia | null> {
  await whenSheetsSettled();
  if (source === "camera" && !(await cameraAllowed())) return null;
  const launch = source === "camera" ? launchCameraAsync : launchImageLibraryAsync;
  const { assets } = await launch({ ...AS_TAKEN, mediaTypes: ["images"] });
  return assets?.[0] ? preparePicked(assets[0], {}) : null;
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

/** One that can't be read doesn't keep the others back; it fails only where none is left. */
export async function prepareAssets(
  assets: readonly ImagePickerAsset[],
  options: PickOptions = {},
): Promise<PickedMedia[]> {
  const prepared: PickedMedia[] = [];
  const problems: unknown[] = [];
  // One after the other: each decoded photo takes tens of megabytes.
  for (const asset of assets) {
    adopt(asset);
    try {
      prepared.push(asset.type === "video" ? await prepareVideo(asset) : await preparePicked(asset, options));
    } catch (error) {
      problems.push(error);
      dropTemp(asset.uri);
    }
  }
  if (problems.length > 0) {
    if (prepared.length === 0) throw problems[0];
    void tell(t("Could not open the photo"), errorMessage(problems[0]));
  }
  return prepared;
}

async function prepareVideo({ uri, mimeType, width, height, duration }: ImagePickerAsset) {
  const video = await withThumbnail(uri, null);
  return {
    ...video,
    // In browsers the picker counts in seconds.
    durationMs: video.durationMs ?? duration ?? null,
    mime: mimeType ?? "video/mp4",
    width: width || video.thumbWidth,
    height: height || video.thumbHeight,
  };
}

/** Without a picture where none can be made of it. */
export async function withThumbnail(uri: string, knownMs: number | null) {
  const thumb = await videoTools.thumbnail(uri).catch(() => null);
  return {
    kind: "video",
    uri,
    durationMs: knownMs ?? thumb?.durationMs ?? null,
    thumbUri: thumb?.uri ?? null,
    thumbWidth: thumb?.width ?? null,
    thumbHeight: thumb?.height ?? null,
  } as const;
}

async function preparePicked({ uri, width, height }: ImagePickerAsset, { keepOriginals }: PickOptions) {
  const photo = await prepareImage(uri);
  if (keepOriginals && Math.max(width, height) > STANDARD_IMAGE_EDGE) {
    return { ...photo, original: { uri, width, height } };
  }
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
