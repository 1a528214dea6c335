import type { CallNotices } from "./callNoticeContract";

/** A page rings by itself, and goes on in the background. */
export const callNotices: CallNotices | null = null;
