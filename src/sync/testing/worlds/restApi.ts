import type { KeyService } from "../../../crypto/binding";
import type { HistoryPage } from "../../../foundation/endpoints";
import type { SyncApi } from "../../wiring";
import type { Request } from "./Setting";

type Ask = <Answer>(route: string, request?: Request) => Promise<Answer>;

/** The requests that engine and encryption core make, without the machine's network. */
export function restApi(ask: Ask): Omit<SyncApi, "keys"> & { keys: SyncApi["keys"] & KeyService } {
  return {
    conversations: {
      messages: (id, beforeSeq, limit) => {
        const before = beforeSeq === undefined ? "" : `&beforeSeq=${beforeSeq}`;
        return ask<HistoryPage>(`GET /conversations/${id}/messages?limit=${limit}${before}`);
      },
      send: ({ conversationId, ...body }) => ask(`POST /conversations/${conversationId}/messages`, { body }),
    },
    plans: { list: (id) => ask(`GET /conversations/${id}/plans`) },
    keys: {
      share: (shares) => ask("POST /keys/shares", { body: { shares } }),
      conversation: (id) => ask(`GET /conversations/${id}/keys`),
      user: (id) => ask(`GET /keys/users/${id}`),
      backup: (cursor) => ask(`GET /keys/backup${cursor ? `?cursor=${cursor}` : ""}`),
      putBackup: (body) => ask("PUT /keys/backup", { body }),
    },
  };
}
