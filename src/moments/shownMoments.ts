import { oneOf } from "../db/batches";
import { changesAt } from "../db/changeTimes";
import type { AppDatabase } from "../db/handle";
import { type Moment, momentGroups } from "../db/momentQueries";
import { momentSeals, type SealedMomentContent } from "../db/schema/encryption";
import type { SealedBlob } from "../media-pipeline/sealedMedia";
import { openedContent } from "./openedContent";

export interface ShownMoment extends Moment {
  /** It was posted sealed. */
  sealed: boolean;
  /** Of a sealed one, and null where its content names no file. */
  picture: SealedBlob | null;
}

export interface MomentGroup {
  userId: string;
  /** Oldest first, never empty. */
  moments: ShownMoment[];
  /** My own always are. */
  seen: boolean;
}

/** What can be shown now, by person: me first, then who has something new, then by the newest moment. */
export function shownMomentGroups(db: AppDatabase, meId: string, now = Date.now()): MomentGroup[] {
  const groups = momentGroups(db, meId, now);
  const all = groups.flatMap(({ moments }) => moments);
  for (const { expiresAt } of all) changesAt(expiresAt);
  const contents = contentsOf(
    db,
    all.map(({ id }) => id),
  );
  return groups
    .flatMap(({ userId, moments }) => {
      const shown = moments.flatMap((moment) => asShown(moment, contents, userId === meId) ?? []);
      const seen = userId === meId || shown.every(({ viewed }) => viewed);
      return shown.length > 0 ? { userId, moments: shown, seen } : [];
    })
    .sort(
      (a, b) =>
        Number(b.userId === meId) - Number(a.userId === meId) ||
        Number(a.seen) - Number(b.seen) ||
        b.moments.at(-1)!.createdAt - a.moments.at(-1)!.createdAt,
    );
}

/** Of the sealed ones. Null for those that this device hasn't opened. */
function contentsOf(db: AppDatabase, ids: string[]): Map<string, SealedMomentContent | null> {
  if (ids.length === 0) return new Map();
  const seals = db
    .select({ id: momentSeals.momentId, content: momentSeals.content })
    .from(momentSeals)
    .where(oneOf(momentSeals.momentId, ids))
    .all();
  return new Map(seals.map(({ id, content }) => [id, openedContent(content)]));
}

/** One's own stays closed on a new phone, but others see it: its maker must find it to delete it. */
function asShown(
  moment: Moment,
  contents: Map<string, SealedMomentContent | null>,
  isOwn: boolean,
): ShownMoment | null {
  const content = contents.get(moment.id);
  if (content === undefined) return { ...moment, sealed: false, picture: null };
  if (content === null) return isOwn ? { ...moment, sealed: true, picture: null } : null;
  const { file, ...words } = content;
  const { blobId } = moment;
  return { ...moment, ...words, sealed: true, picture: blobId && file ? { blobId, ...file } : null };
}
