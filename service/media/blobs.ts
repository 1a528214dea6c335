import { uuidv7 } from "../../src/model/ids";
import { BlobView } from "../../src/model/media";
import type { Change } from "../Change";
import { Failure } from "../failure";
import { MESSAGES } from "../messages";
import type { Store } from "../store";

export type BlobRow = {
  id: string;
  user_id: string;
  view: string;
  /** The message that lets each recipient open the file once. */
  view_once_id: string | null;
};

export function blobRow(store: Store, id: string): BlobRow {
  const row = store.first<BlobRow>("select * from blobs where id = ?", id);
  if (!row) throw new Failure("not_found", MESSAGES.fileGone);
  return row;
}

export function blobView(row: BlobRow): BlobView {
  return BlobView.parse(JSON.parse(row.view));
}

/** `keepBytes` puts the file in place under its new id. */
export function addBlob(
  change: Change,
  userId: string,
  about: Omit<BlobView, "id" | "createdAt">,
  keepBytes: (id: string) => void,
): BlobView {
  const view = { ...about, id: uuidv7(change.now), createdAt: change.time };
  keepBytes(view.id);
  change.store.put("blobs", { id: view.id, user_id: userId, view: JSON.stringify(view) });
  return view;
}

/** A phone that names a file which was never uploaded has left its own placeholder in. */
export function requireBlobs(store: Store, ids: (string | null | undefined)[]) {
  for (const id of ids) {
    const isKnown = !id || store.first("select 1 from blobs where id = ?", id) !== undefined;
    if (!isKnown) throw new Failure("bad_request", MESSAGES.fileGone);
  }
}
