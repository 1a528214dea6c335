import { CrashReportsRequest, CreateReportRequest } from "../../src/model/account";
import type { Change } from "../Change";
import { signedIn } from "../endpoint";

export const reportEndpoints = [
  signedIn("POST /reports", CreateReportRequest, (change, { userId }, { body }) => {
    keep(change, "person", userId, body);
  }),

  signedIn("POST /crash-reports", CrashReportsRequest, (change, { userId }, { body }) => {
    for (const report of body.reports) keep(change, "crash", userId, report);
  }),
];

/** For whoever runs the service to read. */
function keep({ store, now }: Change, kind: "person" | "crash", userId: string, report: object) {
  store.put("reports", { kind, user_id: userId, at: now, report: JSON.stringify(report) });
}
