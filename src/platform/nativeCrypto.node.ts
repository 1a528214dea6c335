import * as nodeCrypto from "node:crypto";
import type { NativeCrypto } from "./nativeCryptoContract";

export const nativeCrypto: NativeCrypto | null = nodeCrypto as unknown as NativeCrypto;
