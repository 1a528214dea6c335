import { sealPosition } from "../../crypto/itemKeys";
import { fromB64 } from "../../crypto/primitives";
import { ApiError, apiFetch, getApiToken } from "../../foundation/api";
import { msg, t } from "../../foundation/i18n";
import { LIMITS } from "../../model/limits";
import type { LocationUpdate } from "../../model/location";
import { location } from "../../platform/location";
import type { Fix } from "../../platform/locationContract";
import { readShareWindow, routePoint, type SealedShare, type ShareWindow } from "./shareWindow";

const PAUSED = msg("Location sharing is paused");

/** The service knows of no share of this account. */
export class SharingPausedError extends Error {
  override readonly name = "SharingPausedError";
  constructor() {
    super(t(PAUSED));
  }
}

export function toUpdate({ lat, lng, accuracyM, heading, speedMps, at }: Fix): LocationUpdate {
  return { lat, lng, accuracyM, heading, speedMps, recordedAt: new Date(at).toISOString() };
}

/** In the clear and sealed, as the window says. Where it says nothing, nothing leaves the device. */
export async function sendPosition(
  token: string,
  point: LocationUpdate,
  window: ShareWindow | null,
  now = Date.now(),
) {
  const { plain, sealed } = routePoint(window, now);
  const positions = sealed.map((share) => sealFor(share, point, window!));
  const posts = slicesOf(positions).map((slice) => post("/location/sealed", { positions: slice }, token));
  if (plain) posts.push(postLocations(token, [point]));

  const failures = (await Promise.allSettled(posts)).flatMap((result) =>
    result.status === "rejected" ? [result.reason] : [],
  );
  const other = failures.find((failure) => !(failure instanceof SharingPausedError));
  if (other) throw other;
  // One kind of share may be over while the other goes on.
  if (failures.length > 0 && failures.length === posts.length) throw failures[0];
}

/** In the clear. The service takes so many at a time: where somebody was before matters less. */
export async function postLocations(token: string, points: LocationUpdate[]) {
  if (points.length === 0) return;
  await post("/location", { points: points.slice(-LIMITS.MAX_LOCATION_BATCH) }, token);
}

/** Of this moment, for the shares of this device. */
export async function postCurrentPosition() {
  const token = getApiToken();
  if (!token) return;
  const fix = await location.current();
  await sendPosition(token, toUpdate(fix), await readShareWindow());
}

function sealFor(share: SealedShare, point: LocationUpdate, { userId, deviceId }: ShareWindow) {
  const { conversationId, keyId } = share;
  const signing = { publicKey: fromB64(share.signingPublic), secretKey: fromB64(share.signingSecret) };
  const key = { keyId, key: fromB64(share.key), signing };
  const sharer = { conversationId, userId: userId!, deviceId: deviceId! };
  return { conversationId, item: sealPosition(key, sharer, point) };
}

async function post(path: string, body: object, token: string) {
  try {
    await apiFetch(path, { method: "POST", body, token });
  } catch (error) {
    if (error instanceof ApiError && error.status === 403) throw new SharingPausedError();
    throw error;
  }
}

function slicesOf<Item>(items: Item[]): Item[][] {
  const size = LIMITS.MAX_LOCATION_BATCH;
  return Array.from({ length: Math.ceil(items.length / size) }, (_, index) =>
    items.slice(index * size, (index + 1) * size),
  );
}
