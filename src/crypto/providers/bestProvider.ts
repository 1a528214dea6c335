import type { NativeCrypto } from "../../platform/nativeCryptoContract";
import { givesKnownAnswers } from "./knownAnswers";
import { nativeProvider } from "./native";
import { portable } from "./portable";
import type { CryptoProvider } from "./provider";

/** Below this many bytes the call into the native library takes longer than the cipher in plain script. */
const NATIVE_CIPHER_FROM = 1024;

/** The native library, except for what it lacks or gets wrong: that is done by the portable one. */
export function bestProvider(native: NativeCrypto | null): CryptoProvider {
  if (!native) return portable;
  const candidate = nativeProvider(native);
  const names = Object.keys(portable) as (keyof CryptoProvider)[];
  const right = names.filter((name) => givesKnownAnswers(candidate, name));
  const best = { ...portable, ...Object.fromEntries(right.map((name) => [name, candidate[name]])) };
  const bySize = (text: Uint8Array) => (text.length < NATIVE_CIPHER_FROM ? portable : best);
  return {
    ...best,
    seal: (key, nonce, text, ...rest) => bySize(text).seal(key, nonce, text, ...rest),
    open: (key, nonce, text, ...rest) => bySize(text).open(key, nonce, text, ...rest),
  };
}
