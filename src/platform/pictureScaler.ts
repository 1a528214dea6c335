import { ImageManipulator, SaveFormat } from "expo-image-manipulator";
import { JPEG_QUALITY, type PictureScaler } from "./fileContracts";
import { fileStore } from "./fileStore";

export const pictureScaler: PictureScaler = {
  async toJpeg(place, longestEdge) {
    const uri = fileStore.addressOf(place);
    const { width, height } = await sizeOf(uri);
    const isTooLong = Math.max(width, height) > longestEdge;
    const size = width >= height ? { width: longestEdge } : { height: longestEdge };
    return render(uri, (picture) => (isTooLong ? picture.resize(size) : picture), save);
  },

  async toSquare(place, edge) {
    const uri = fileStore.addressOf(place);
    const { width, height } = await sizeOf(uri);
    const side = Math.min(width, height);
    const middle = {
      originX: Math.floor((width - side) / 2),
      originY: Math.floor((height - side) / 2),
      width: side,
      height: side,
    };
    return render(uri, (picture) => picture.crop(middle).resize({ width: edge, height: edge }), save);
  },
};

type Context = ReturnType<typeof ImageManipulator.manipulate>;
type Rendered = Awaited<ReturnType<Context["renderAsync"]>>;

function sizeOf(uri: string): Promise<{ width: number; height: number }> {
  return render(
    uri,
    (picture) => picture,
    async ({ width, height }) => ({ width, height }),
  );
}

function save(picture: Rendered) {
  return picture.saveAsync({ compress: JPEG_QUALITY, format: SaveFormat.JPEG });
}

/** Decoded pictures take tens of megabytes until they are released. */
async function render<Result>(
  uri: string,
  change: (context: Context) => Context,
  use: (picture: Rendered) => Promise<Result>,
): Promise<Result> {
  const context = ImageManipulator.manipulate(uri);
  try {
    const picture = await change(context).renderAsync();
    try {
      return await use(picture);
    } finally {
      picture.release();
    }
  } finally {
    context.release();
  }
}
