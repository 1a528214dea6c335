import { launchImageLibraryAsync } from "expo-image-picker";
import { pictureScaler } from "../platform/pictureScaler";
import { whenSheetsSettled } from "../ui/sheets";
import type { PreparedImage } from "./prepareImage";
import { dropTemp } from "./staging";

const AVATAR_EDGE = 512;

/** A square photo of the person's choice, for a profile or a group. Null when they choose none. */
export async function pickAvatar(): Promise<PreparedImage | null> {
  await whenSheetsSettled();
  const { assets } = await launchImageLibraryAsync({
    mediaTypes: ["images"],
    allowsEditing: true,
    aspect: [1, 1],
    quality: 1,
    exif: false,
  });
  const picked = assets?.[0];
  if (!picked) return null;
  // Browsers have no step for cutting it to a square.
  const photo = await pictureScaler.toSquare(picked.uri, AVATAR_EDGE);
  dropTemp(picked.uri);
  return { kind: "image", mime: "image/jpeg", ...photo };
}
