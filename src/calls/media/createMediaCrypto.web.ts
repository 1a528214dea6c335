import { BrowserMediaCrypto } from "./BrowserMediaCrypto";
import type { MediaCrypto } from "./mediaCryptoContract";

export function createMediaCrypto(): MediaCrypto {
  return new BrowserMediaCrypto();
}
