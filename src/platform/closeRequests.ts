import type { CloseRequests } from "./contracts";

/** A phone hands its back button to the window in front by itself. */
export const closeRequests: CloseRequests = { reachModals: true, follow: () => () => {} };
