import type { CallAccess } from "./contracts";

const allowed = { read: async () => ({ granted: true }), request: async () => ({ granted: true }) };

/** For tests: everything is allowed. */
export const callAccess: CallAccess = { microphone: allowed, camera: allowed };
