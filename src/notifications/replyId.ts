import { derivedId } from "../crypto/derivedId";

const LABEL = "tolvex.notification-reply";

/** The same for the same answer, so that the service takes it once, however often it is sent. */
export function replyId(deviceId: string | null, responseKey: string): string {
  return derivedId(LABEL, deviceId ?? "", responseKey);
}
