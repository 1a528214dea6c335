import { PixelRatio } from "react-native";
import { captureRef, releaseCapture } from "react-native-view-shot";
import { uuidv7 } from "../model/ids";
import { PASSING, type ViewCamera } from "./fileContracts";
import { fileStore } from "./fileStore";
import { wholeJpeg } from "./wholeJpeg";

export const viewCamera: ViewCamera = {
  pixelsPerPoint: PixelRatio.get(),
  async take(view) {
    const made = await captureRef(view as number, { format: "jpg", quality: 0.9, result: "tmpfile" });
    try {
      // It may lie on the phone's memory card, where nobody would look for it any more.
      const place = `${PASSING}/${uuidv7()}.jpg`;
      fileStore.copy(made, place);
      return await wholeJpeg(fileStore.addressOf(place));
    } finally {
      releaseCapture(made);
    }
  },
};
