import { appState } from "../platform/appState";
import { notifications } from "../platform/notifications";
import type { ConnectionParts } from "../sync/connectionParts";
import { noticeOf } from "./pageNotices";

export const notifyInPage: ConnectionParts["attach"] = [
  (transport, { db, meId }) =>
    transport.onFrame((frame) => {
      if (!appState.isLooking()) noticeOf(frame, db, meId, notifications).catch(() => {}); // the message is there
    }),
];
