import { prepareZXingModule } from "barcode-detector/ponyfill";
import decoderUrl from "zxing-wasm/reader/zxing_reader.wasm";

/** Before a camera looks for codes. Left alone, the page would fetch its decoder from a foreign server. */
export function prepareQrDecoder() {
  prepareZXingModule({ overrides: { locateFile: () => decoderUrl } });
}
