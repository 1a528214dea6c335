import { createHmac, randomUUID, timingSafeEqual } from "node:crypto";
import { LIMITS } from "../../src/model/limits";
import { publicUser } from "../accounts/users";
import type { Change } from "../Change";
import type { RoomSettings } from "../settings";

/** Who may enter which room. Each device that joins gets one of its own. */
export type Pass = { id: string; room: string; userId: string; name: string };

/** A call can outlast its token, and whoever lost the room comes back with the one they have. */
const COME_BACK_SEC = 12 * 60 * 60;

/** The way into a media room. This service's own stands where the phone has reached the service. */
export function roomEntry(
  { store, settings, now }: Change,
  room: string,
  userId: string,
  headers: Record<string, string | undefined>,
): { url: string; token: string } {
  const { displayName: name } = publicUser(store, userId);
  const url = settings.room.url ?? `ws://${headers.host}`;
  return { url, token: signPass(settings.room, { id: randomUUID(), room, userId, name }, now) };
}

/** In the form that LiveKit servers read. */
function signPass({ key, secret }: RoomSettings, { id, room, userId, name }: Pass, now: number): string {
  const seconds = Math.floor(now / 1000);
  const may = { roomJoin: true, canPublish: true, canSubscribe: true, canPublishData: true };
  const claims = {
    ...{ jti: id, iss: key, sub: userId, name, nbf: seconds - 60, exp: seconds + LIMITS.CALL_TOKEN_TTL_SEC },
    video: { room, ...may },
  };
  const signed = `${encoded({ alg: "HS256", typ: "JWT" })}.${encoded(claims)}`;
  return `${signed}.${signatureOf(signed, secret).toString("base64url")}`;
}

/** Null for one that this service didn't sign, or that is too old. It was given within the second after `givenAt`. */
export function readPass(
  { secret }: RoomSettings,
  token: string,
  now: number,
): (Pass & { givenAt: number }) | null {
  const [head, body, signature] = token.split(".");
  if (!signature) return null;
  const [given, right] = [Buffer.from(signature, "base64url"), signatureOf(`${head}.${body}`, secret)];
  if (given.length !== right.length || !timingSafeEqual(given, right)) return null;
  const { jti, sub, name, exp, video } = JSON.parse(Buffer.from(body, "base64url").toString());
  if (exp + COME_BACK_SEC <= now / 1000) return null;
  return { id: jti, room: video.room, userId: sub, name, givenAt: (exp - LIMITS.CALL_TOKEN_TTL_SEC) * 1000 };
}

function signatureOf(text: string, secret: string): Buffer {
  return createHmac("sha256", secret).update(text).digest();
}

function encoded(record: object): string {
  return Buffer.from(JSON.stringify(record)).toString("base64url");
}
