import { frameCryptors } from "../../platform/frameCryptors";
import { CallMediaCrypto } from "./CallMediaCrypto";
import type { MediaCrypto } from "./mediaCryptoContract";

export function createMediaCrypto(): MediaCrypto {
  return new CallMediaCrypto(frameCryptors);
}
