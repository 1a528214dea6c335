import * as nodeCrypto from "node:crypto";
import type { NativeCrypto } from "./nativeCryptoContract";

/** Its types ask for Node's own byte arrays in places where any will do. */
export const nativeCrypto = nodeCrypto as unknown as NativeCrypto | null;
