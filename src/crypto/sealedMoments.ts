/*
 * Seals the user's own moments, stores them in `momentSeals` and opens the ones that friends or
 * the user's other devices made. A seal is stored first, and is opened once its key share and a
 * session are both there. Frames from the connection drive this: they bring moments and key
 * shares, ask for missing keys, or say that moments are gone. For a new moment the order is
 * `planMoment`, `sealNewMoment`, then `keepOwnMoment` with the service's answer. The `pictures`
 * map remembers which opened moments have a picture, so that copies can be forgotten when the
 * moment goes.
 */
import { and, eq, gt, isNotNull, isNull, lte } from "drizzle-orm";
import { oneOf } from "../db/batches";
import type { AppDatabase } from "../db/handle";
import { friendsFor } from "../db/momentQueries";
import { momentSeals } from "../db/schema/encryption";
import { moments } from "../db/schema/places";
import { apiFetch } from "../foundation/api";
import { errorText } from "../foundation/errorText";
import { msg } from "../foundation/i18n";
import { ourAnswer } from "../foundation/ourAnswer";
import { uuidv7, uuidv7Time } from "../model/ids";
import type { ItemKeyShare, SealedItem } from "../model/itemKeys";
import type { MemberKeysView } from "../model/keys";
import { LIMITS } from "../model/limits";
import type { MomentAudience, MomentView, SealedMoment } from "../model/moments";
import type { MomentAudienceResponse, MomentKeysResponse, ServerFrame } from "../model/serverFrames";
import { E2eeError } from "./e2eeError";
import { isAccountKeyless, useE2eeStore } from "./e2eeStore";
import { devicesToSeal, openKeyShare, sharesFor } from "./itemKeyExchange";
import { newItemKey, type OwnItemKey, receivedFrom } from "./itemKeys";
import type { MemberDevice } from "./keyRights";
import { MomentContent, momentScope, openMomentContent, sealMomentContent } from "./momentContent";
import { fromB64, toB64 } from "./primitives";
import { type E2eeSession, e2eeSession } from "./session";

/** Whom a moment is sealed for. */
interface Readers {
  /**
   * Begins with the user's own id, so that the account's other devices can get the key too.
   */
  people: string[];
  devices: MemberDevice[];
}

/**
 * Made before the moment is posted; `keepOwnMoment` later needs the same object, because the raw
 * key exists nowhere else until that call stores it.
 */
export interface NewSealedMoment {
  id: string;
  readers: string[];
  key: OwnItemKey;
  item: SealedItem;
  keys: ItemKeyShare[];
}

export interface Picture {
  blobId: string;
  mime: string;
}

interface ListenerOptions {
  db: AppDatabase;
  /** By the service's clock. */
  now?: () => number;
  /** Removes opened copies of pictures from the device. */
  forget?: (pictures: Picture[]) => void;
  log?: (message: string, detail?: unknown) => void;
}

/**
 * The shortest time between two tries to share the key of one moment.
 */
const SHARE_PAUSE_MS = 10_000;
const SWEEP_PAUSE_MS = 60_000;

/** Of the moments that are open on this device. */
const pictures = new Map<string, Picture>();
/**
 * By moment id, the time of the last try by this device's clock. Failed tries count as well.
 */
const lastShareTries = new Map<string, number>();
/**
 * Silent until `attachSealedMoments` puts the caller's log here; functions outside that closure
 * use it too.
 */
let log: NonNullable<ListenerOptions["log"]> = () => {};

/**
 * Whether everybody who may see a new moment has keys, and whom it is sealed for: of those whom the service names, only
 * the friends that this phone knows.
 */
export async function planMoment(
  db: AppDatabase,
  audience: MomentAudience,
): Promise<({ sealed: true } & Readers) | { sealed: false; waitingFor: string[] }> {
  const session = e2eeSession();
  if (!session) {
    // An account without any keys may go on unsealed, with nobody to wait for. Any other missing
    // session is an error, so that a moment doesn't leave in the clear just because this device
    // has no keys yet.
    if (isAccountKeyless()) return { sealed: false, waitingFor: [] };
    throw new E2eeError("no-keys", msg("Set up encryption to send here"));
  }
  const path = `/moments/audience?audience=${audience}`;
  const { sealable, waitingFor, members } = ourAnswer(
    await apiFetch<MomentAudienceResponse>(path),
    "members",
  );
  if (!sealable) return { sealed: false, waitingFor };
  const people = [session.userId, ...friendsFor(db, audience)];
  return { sealed: true, people, devices: devicesToSeal(db, session, only(members, people)) };
}

export function sealNewMoment(
  session: E2eeSession,
  { people, devices }: Readers,
  content: MomentContent,
): NewSealedMoment {
  // The id is chosen here and not by the service, because the scope of the key shares and the
  // sealing of the content both take it.
  const id = uuidv7();
  const key = newItemKey();
  const scope = momentScope(id, session.userId);
  return {
    id,
    readers: people,
    key,
    item: sealMomentContent(key, id, session, content),
    keys: sharesFor(scope, receivedFrom(key), session, devices),
  };
}

/** `moment` is the service's answer. Its row in `moments` must be there. */
export function keepOwnMoment(
  db: AppDatabase,
  moment: MomentView,
  sealed: NewSealedMoment,
  content: MomentContent,
) {
  // `keyShare` is null because the key itself is stored. With `content` set as well,
  // `openWaitingMoments` passes over this row. `readers` is kept so that `shareMomentKey` knows
  // later whom the moment was meant for.
  const seal = {
    userId: moment.userId,
    item: sealed.item,
    keyShare: null,
    identityKey: moment.sealed?.identityKey ?? null,
    key: toB64(sealed.key.key),
    signingPublic: toB64(sealed.key.signing.publicKey),
    content,
    readers: sealed.readers,
  };
  // The row may be there already if a frame with this moment arrived before the answer did. It is
  // then completed with the key, content and readers.
  db.insert(momentSeals)
    .values({ momentId: moment.id, ...seal })
    .onConflictDoUpdate({ target: momentSeals.momentId, set: seal })
    .run();
  // Looks up the blob id in `moments`, which is why that row has to exist first.
  notePicture(db, moment.id, content);
}

/** Stores what is sealed before it first waits, then opens what it can. */
export async function receiveMoments(db: AppDatabase, received: MomentView[]) {
  const sealed = received.filter((moment) => moment.sealed);
  if (!sealed.length) return;
  db.transaction((tx) => {
    for (const moment of sealed) keepSealed(tx, moment, moment.sealed!);
  });
  await openWaitingMoments(
    db,
    sealed.map((moment) => moment.id),
  );
}

export async function receiveMomentKey(db: AppDatabase, momentId: string, keyShare: ItemKeyShare) {
  // An opened moment keeps the share it was opened with. For an opened or unknown moment no row
  // changes, and nothing is tried.
  const isClosed = and(eq(momentSeals.momentId, momentId), isNull(momentSeals.content));
  const { changes } = db.update(momentSeals).set({ keyShare }).where(isClosed).run();
  if (changes) await openWaitingMoments(db, [momentId]);
}

/** Of all moments, or of these. Answers how many opened. */
export async function openWaitingMoments(db: AppDatabase, momentIds?: string[]): Promise<number> {
  const session = e2eeSession();
  if (!session) return 0;
  const waiting = db
    .select({ id: momentSeals.momentId })
    .from(momentSeals)
    .where(
      and(
        isNull(momentSeals.content),
        isNotNull(momentSeals.keyShare),
        momentIds && oneOf(momentSeals.momentId, momentIds),
      ),
    )
    .all();
  let opened = 0;
  for (const { id } of waiting) if (await openSeal(db, session, id)) opened++;
  return opened;
}

/** Gives the key of an own moment to the devices that lack it. Answers how many got it. */
export async function shareMomentKey(db: AppDatabase, momentId: string): Promise<number> {
  const session = e2eeSession();
  if (!session) return 0;
  const seal = sealOf(db, momentId);
  // Sharing needs the raw key, so an own moment from another device qualifies only after it was
  // opened here.
  if (seal?.userId !== session.userId || !seal.key || !seal.signingPublic) return 0;

  const now = Date.now();
  // For example, after a try at 100,000 ms one at 109,999 ms is dropped and one at 110,000 ms goes
  // through. A first try compares with 0 and passes.
  if (now - (lastShareTries.get(momentId) ?? 0) < SHARE_PAUSE_MS) return 0;
  // Noted before the request, so that a second call during the wait, or right after a failure, is
  // held back too.
  lastShareTries.set(momentId, now);

  const answer = ourAnswer(await apiFetch<MomentKeysResponse>(`/moments/${momentId}/keys`), "members");
  // The session may have changed during the request, and the rest must not seal with keys of an
  // account or device that is no longer current.
  if (e2eeSession() !== session) return 0;
  // What another device made goes to the person's own ones alone, and nothing to whom they have blocked since.
  const friends = friendsFor(db, "everyone");
  // Both lists must name a person: sealed for A and B, with A and C as friends today, leaves A.
  // Someone befriended later doesn't get the key of an older moment.
  const readers = seal.readers?.filter((userId) => friends.includes(userId)) ?? [];
  const members = only(answer.members, [session.userId, ...readers]);
  const devices = devicesToSeal(db, session, members, uuidv7Time(momentId)).filter(
    (device) => !answer.have.includes(device.deviceId),
  );
  const keyId = seal.item.sk;
  const key = { keyId, key: fromB64(seal.key), signingPublic: fromB64(seal.signingPublic) };
  const scope = momentScope(momentId, session.userId);
  let shared = 0;
  // Sends at most `MAX_KEY_SHARES` per request: if that were 50, 120 devices would go as 50, 50
  // and 20. If a request fails, the batches before it stay delivered, and the next try leaves out
  // the devices that the service then lists in `have`.
  for (let start = 0; start < devices.length; start += LIMITS.MAX_KEY_SHARES) {
    const keys = sharesFor(scope, key, session, devices.slice(start, start + LIMITS.MAX_KEY_SHARES));
    await apiFetch(`/moments/${momentId}/keys`, { method: "POST", body: { keyId, keys } });
    shared += keys.length;
  }
  return shared;
}

export async function shareOwnMomentKeys(db: AppDatabase, now = Date.now()) {
  const session = e2eeSession();
  if (!session) return;
  // The join leaves out seals whose moment has no row any more, and the time check those that are
  // over.
  const own = db
    .select({ id: momentSeals.momentId })
    .from(momentSeals)
    .innerJoin(moments, eq(moments.id, momentSeals.momentId))
    .where(
      and(eq(momentSeals.userId, session.userId), isNotNull(momentSeals.key), gt(moments.expiresAt, now)),
    )
    .all();
  for (const { id } of own) {
    // Caught for each moment, so that one failure doesn't keep the others from being shared.
    try {
      await shareMomentKey(db, id);
    } catch (error) {
      log("could not share a Moment key", { id, error: errorText(error) });
    }
  }
}

/**
 * Follows the live connection. Attach it after the engine, whose own listener writes the rows in `moments` that
 * the seals belong to. Answers how to detach it.
 */
export function attachSealedMoments(
  transport: { onFrame(handler: (frame: ServerFrame) => void): () => void },
  { db, now = Date.now, forget, log: logTo }: ListenerOptions,
): () => void {
  log = (message, detail) => logTo?.(`moments: ${message}`, detail);
  // The map lives in memory only, so pictures opened in earlier runs are read back from the
  // database.
  notePictures(db);

  // Frame handlers don't wait for this work, so a rejection has to be caught here.
  const inBackground = (work: Promise<unknown>) => {
    work.catch((error) => log("failed", errorText(error)));
  };
  const forgetPictures = (isGone: (momentId: string) => boolean) => {
    // Copied into an array first, because the entries are needed for `forget` after they have left
    // the map.
    const gone = [...pictures].filter(([momentId]) => isGone(momentId));
    for (const [momentId] of gone) pictures.delete(momentId);
    if (gone.length) forget?.(gone.map(([, picture]) => picture));
  };
  /** The next snapshot would take them along as well, but a page can stay connected for weeks. */
  const sweep = () => {
    try {
      // Built once, so the select and the delete use the same moment in time, and no row is
      // deleted whose picture was not looked up.
      const isOver = lte(moments.expiresAt, now());
      const over = db.select({ id: moments.id }).from(moments).where(isOver).all();
      if (over.length === 0) return;
      db.delete(moments).where(isOver).run();
      forgetPictures((momentId) => over.some(({ id }) => id === momentId));
    } catch (error) {
      log("could not delete what is over", errorText(error));
    }
  };
  const receive = (frame: ServerFrame) => {
    switch (frame.type) {
      case "snapshot": {
        // A snapshot counts as the full list: pictures of moments it doesn't name are forgotten,
        // and an empty one forgets them all.
        const liveIds = new Set(frame.moments.map((moment) => moment.id));
        forgetPictures((momentId) => !liveIds.has(momentId));
        return inBackground(receiveMoments(db, frame.moments));
      }
      case "moment.posted":
        return inBackground(receiveMoments(db, [frame.moment]));
      case "moment.key":
        return inBackground(receiveMomentKey(db, frame.momentId, frame.key));
      case "moment.removed":
        return forgetPictures((momentId) => momentId === frame.momentId);
      case "moment.keys.wanted":
        return inBackground(shareMomentKey(db, frame.momentId));
      case "sync.done":
        // Runs alongside the sharing below, and neither waits for the other.
        inBackground(openWaitingMoments(db));
        return inBackground(shareOwnMomentKeys(db));
    }
  };

  const stopListening = transport.onFrame((frame) => {
    try {
      receive(frame);
    } catch (error) {
      log("failed to handle a frame", { type: frame.type, error: errorText(error) });
    }
  });
  const sweeping = setInterval(sweep, SWEEP_PAUSE_MS);
  // Shares that arrived while the keys were not ready were stored unopened. Only the change to
  // ready starts a pass, not every later update of the store.
  const stopWatchingKeys = useE2eeStore.subscribe((state, before) => {
    if (state.status === "ready" && before.status !== "ready") inBackground(openWaitingMoments(db));
  });
  return () => {
    clearInterval(sweeping);
    stopListening();
    stopWatchingKeys();
    pictures.clear();
    lastShareTries.clear();
  };
}

/**
 * Handles three cases: an unknown moment is inserted, a changed item replaces the old one, and the
 * same item at most gets a new share. Receiving an opened moment again therefore doesn't undo its
 * opening.
 */
function keepSealed(db: AppDatabase, { id, userId }: MomentView, sealed: SealedMoment) {
  const { item, key: keyShare, identityKey } = sealed;
  const isMoment = eq(momentSeals.momentId, id);
  const known = sealOf(db, id);
  if (!known) {
    db.insert(momentSeals).values({ momentId: id, userId, item, keyShare, identityKey }).run();
  } else if (JSON.stringify(known.item) !== JSON.stringify(item)) {
    // The old key and content belong to the replaced item. Clearing them makes the row count as
    // waiting again.
    const closed = { key: null, signingPublic: null, content: null };
    db.update(momentSeals)
      .set({ userId, item, keyShare, identityKey, ...closed })
      .where(isMoment)
      .run();
  } else if (!known.content && keyShare) {
    db.update(momentSeals).set({ keyShare, identityKey }).where(isMoment).run();
  }
}

async function openSeal(db: AppDatabase, session: E2eeSession, momentId: string): Promise<boolean> {
  const seal = sealOf(db, momentId);
  // Read again here, since the row may have changed while earlier moments in the list were being
  // opened.
  if (!seal?.keyShare || seal.content) return false;
  try {
    const scope = momentScope(momentId, seal.userId);
    const key = await openKeyShare(db, session, scope, seal.keyShare, seal.identityKey);
    const content = openMomentContent(key, momentId, seal.userId, seal.item);
    if (e2eeSession() !== session) return false;
    const { changes } = db
      .update(momentSeals)
      .set({ key: toB64(key.key), signingPublic: toB64(key.signingPublic), content })
      .where(
        // The service may have replaced the moment while its maker's key was fetched.
        and(eq(momentSeals.momentId, momentId), isNull(momentSeals.content), eq(momentSeals.item, seal.item)),
      )
      .run();
    // The item was replaced or another call opened it first, so this result is dropped and not
    // counted.
    if (!changes) return false;
    notePicture(db, momentId, content);
    return true;
  } catch (error) {
    // The row keeps its share and stays without content, so a later pass tries it again.
    log("could not open a Moment", { id: momentId, error: errorText(error) });
    return false;
  }
}

function sealOf(db: AppDatabase, momentId: string) {
  return db.select().from(momentSeals).where(eq(momentSeals.momentId, momentId)).get();
}

function notePicture(db: AppDatabase, momentId: string, content: MomentContent) {
  // Content without a file has no picture to keep track of.
  if (!content.file) return;
  const moment = db.select({ blobId: moments.blobId }).from(moments).where(eq(moments.id, momentId)).get();
  if (moment?.blobId) pictures.set(momentId, { blobId: moment.blobId, mime: content.file.mime });
}

function notePictures(db: AppDatabase) {
  const opened = db
    .select({ id: momentSeals.momentId, content: momentSeals.content, blobId: moments.blobId })
    .from(momentSeals)
    .innerJoin(moments, eq(moments.id, momentSeals.momentId))
    .where(and(isNotNull(momentSeals.content), isNotNull(moments.blobId)))
    .all();
  for (const { id, content, blobId } of opened) {
    // Stored content that doesn't match the schema yields undefined and is skipped, instead of
    // stopping the attach with an error.
    const mime = MomentContent.safeParse(content).data?.file?.mime;
    if (mime !== undefined && blobId) pictures.set(id, { blobId, mime });
  }
}

function only(members: MemberKeysView[], people: string[]): MemberKeysView[] {
  const known = new Set(people);
  return members.filter(({ userId }) => known.has(userId));
}
