/*
 * Turns, cuts, scales and saves pictures with expo-image-manipulator. toJpeg and toShape only hand
 * a plan to edit, while toSquarePng and copyPng save PNGs without it. All of them work through
 * render, which releases the native objects once their user is done, so nothing may keep a picture
 * beyond its callback.
 */
import { ImageManipulator, SaveFormat } from "expo-image-manipulator";
import { JPEG_QUALITY, middleCut, type PicturePlan, type PictureScaler } from "./fileContracts";
import { fileStore } from "./fileStore";
import { laidOnWhite } from "./WhitePaper";
import { wholeJpeg, wholePng } from "./wholeJpeg";

export const pictureScaler: PictureScaler = {
  async edit(place, rotation, plan, longestEdge, quality = JPEG_QUALITY) {
    const turn = (picture: Context) => (rotation ? picture.rotate(rotation) : picture);
    // Decoded whole, a photo of 100 megapixels is more than many phones have room for.
    const bounds = longestEdge ? { maxWidth: longestEdge, maxHeight: longestEdge } : undefined;
    const isOpaque = !(await mayBeTransparent(place));
    // What may be transparent is first laid on white. If that gives null, the plain JPEG is saved
    // after all.
    const save = async (picture: Rendered) =>
      (isOpaque ? null : await saveOnWhite(picture)) ?? saveJpeg(picture, quality);
    return render(ImageManipulator.manipulate(fileStore.addressOf(place), bounds), turn, (turned) => {
      // The plan gets the size after bounds and turning: 4000 × 3000 turned by 90 is planned as
      // 3000 × 4000. Only a cut or a new size costs a second render.
      const todo = plan(turned.width, turned.height);
      if (!todo.cut && !todo.size) return save(turned);
      return render(ImageManipulator.manipulate(turned), (picture) => apply(todo, picture), save);
    });
  },

  // With an empty plan, the bounds given at decoding do all the scaling.
  toJpeg: (place, longestEdge, quality) =>
    pictureScaler.edit(place, 0, () => ({ cut: null, size: null }), longestEdge, quality),

  toShape(place, width, height, quality) {
    const plan = (fullWidth: number, fullHeight: number) => ({
      cut: middleCut(fullWidth, fullHeight, width / height),
      size: { width, height },
    });
    return pictureScaler.edit(place, 0, plan, undefined, quality);
  },

  toSquarePng: (place, edge) =>
    render(ImageManipulator.manipulate(fileStore.addressOf(place)), unchanged, (whole) => {
      const plan = { cut: middleCut(whole.width, whole.height, 1), size: { width: edge, height: edge } };
      return render(ImageManipulator.manipulate(whole), (picture) => apply(plan, picture), savePng);
    }),
};

/** In the cache, with its size. */
export function copyPng(address: string) {
  return render(ImageManipulator.manipulate(address), unchanged, savePng);
}

type Context = ReturnType<typeof ImageManipulator.manipulate>;
type Rendered = Awaited<ReturnType<Context["renderAsync"]>>;

const unchanged = (picture: Context) => picture;

function apply({ cut, size }: PicturePlan, picture: Context) {
  // The cut is measured in pixels of the full picture, so it must come before the resizing.
  if (cut) picture.crop(cut);
  if (size) picture.resize(size);
  return picture;
}

async function saveJpeg(picture: Rendered, quality: number) {
  const { uri, width, height } = await picture.saveAsync({ compress: quality, format: SaveFormat.JPEG });
  return { uri: await wholeJpeg(uri), width, height };
}

async function saveOnWhite(picture: Rendered) {
  const png = await savePng(picture);
  // The PNG is only a step on the way, deleted also when laying it on white fails.
  const uri = await laidOnWhite(png).finally(() => fileStore.delete(png.uri));
  return uri === null ? null : { ...png, uri };
}

/** As far as its first bytes tell. */
async function mayBeTransparent(place: string): Promise<boolean> {
  const file = await fileStore.read(place);
  // 26 bytes are just enough for the last one looked at, the PNG's colour type at index 25.
  const beginning = await Promise.resolve(file.read(0, 26)).finally(() => file.close());
  const text = String.fromCharCode(...beginning);
  if (text.startsWith("\x89PNG")) return beginning[25] > 2; // all kinds but grey and plain colours
  if (!text.startsWith("RIFF")) return false;
  // A WebP names its kind at byte 12. VP8L counts as transparent without a closer look, VP8X only
  // with the alpha bit in byte 20: flags of 16 give true, 8 gives false.
  return text.startsWith("VP8L", 12) || (text.startsWith("VP8X", 12) && (beginning[20] & 16) !== 0);
}

async function savePng(picture: Rendered) {
  const { uri, width, height } = await picture.saveAsync({ compress: 0.9, format: SaveFormat.PNG });
  return { uri: await wholePng(uri), width, height };
}

/** Decoded pictures take tens of megabytes until they are released. */
async function render<Result>(
  context: Context,
  change: (context: Context) => Context,
  use: (picture: Rendered) => Promise<Result>,
): Promise<Result> {
  try {
    const picture = await change(context).renderAsync();
    try {
      // Without this await, the picture would be released while use still works on it.
      return await use(picture);
    } finally {
      picture.release();
    }
  } finally {
    context.release();
  }
}
