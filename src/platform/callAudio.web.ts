import type { CallKind } from "../model/enumerations";

/** The browser decides. */
export const callAudio = { async start(_kind: CallKind) {}, async stop() {} };
