import { ImageManipulator, SaveFormat } from "expo-image-manipulator";
import { JPEG_QUALITY, middleCut, type PicturePlan, type PictureScaler } from "./fileContracts";
import { fileStore } from "./fileStore";

export const pictureScaler: PictureScaler = {
  edit(place, rotation, plan) {
    const turn = (picture: Context) => (rotation ? picture.rotate(rotation) : picture);
    return render(fileStore.addressOf(place), turn, (turned) => {
      const todo = plan(turned.width, turned.height);
      return todo.cut || todo.size ? render(turned, (picture) => apply(todo, picture), save) : save(turned);
    });
  },

  toJpeg: (place, longestEdge) =>
    pictureScaler.edit(place, 0, (width, height) => {
      const isTooLong = Math.max(width, height) > longestEdge;
      const size = width >= height ? { width: longestEdge } : { height: longestEdge };
      return { cut: null, size: isTooLong ? size : null };
    }),

  toShape: (place, width, height) =>
    pictureScaler.edit(place, 0, (fullWidth, fullHeight) => ({
      cut: middleCut(fullWidth, fullHeight, width / height),
      size: { width, height },
    })),
};

type Context = ReturnType<typeof ImageManipulator.manipulate>;
type Rendered = Awaited<ReturnType<Context["renderAsync"]>>;

function apply({ cut, size }: PicturePlan, picture: Context) {
  if (cut) picture.crop(cut);
  if (size) picture.resize(size);
  return picture;
}

async function save(picture: Rendered) {
  const { uri, width, height } = await picture.saveAsync({ compress: JPEG_QUALITY, format: SaveFormat.JPEG });
  return { uri, width, height };
}

/** Decoded pictures take tens of megabytes until they are released. */
async function render<Result>(
  source: string | Rendered,
  change: (context: Context) => Context,
  use: (picture: Rendered) => Promise<Result>,
): Promise<Result> {
  const context = ImageManipulator.manipulate(source);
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
