import { fromB64, toB64 } from "../crypto/primitives";
import { db } from "../db/connection";
import { note, noted } from "../db/notes";
import { api } from "../foundation/endpoints";
import { callLinkId, newCallLinkSecret, openCallLinkName, sealCallLinkName } from "../links/callLink";
import type { CallLinkView } from "../model/calls";
import { isJsonObject } from "../model/json";

/** A call link that was made on this phone. Nobody else can list it: the service knows no secrets. */
export interface MyCallLink extends Pick<CallLinkView, "id" | "inCall" | "expiresAt" | "approval"> {
  secret: Uint8Array;
  name: string | null;
}

type Secrets = Record<string, string>;

const KEY = "callLinkSecrets";
/** The service may not list these yet. */
const beingMade = new Set<string>();

export function isMyCallLink(id: string): boolean {
  return myCallLinkSecret(id) !== null;
}

export function myCallLinkSecret(id: string): string | null {
  return readSecrets()[id] ?? null;
}

export async function createCallLink(name: string | null): Promise<MyCallLink> {
  const secret = newCallLinkSecret();
  const id = callLinkId(secret);
  beingMade.add(id);
  try {
    changeSecrets((secrets) => ({ ...secrets, [id]: toB64(secret) }));
    return mine(await api.callLinks.create({ id, name: sealedName(secret, name) }), secret);
  } finally {
    beingMade.delete(id);
  }
}

export async function listMyCallLinks(): Promise<MyCallLink[]> {
  const known = readSecrets();
  const isUnsure = new Set(beingMade);
  const { links } = await api.callLinks.list();
  const listed = new Set(links.map(({ id }) => id));
  const isGone = (id: string) => id in known && !listed.has(id) && !isUnsure.has(id);
  if (Object.keys(known).some(isGone)) {
    changeSecrets((secrets) => Object.fromEntries(Object.entries(secrets).filter(([id]) => !isGone(id))));
  }
  return links.flatMap((link) => (known[link.id] ? [mine(link, fromB64(known[link.id]))] : []));
}

export async function renameMyCallLink({ id, secret }: MyCallLink, name: string | null): Promise<MyCallLink> {
  return mine(await api.callLinks.rename(id, sealedName(secret, name)), secret);
}

export async function setMyCallLinkApproval({ id, secret }: MyCallLink, isOn: boolean): Promise<MyCallLink> {
  return mine(await api.callLinks.setApproval(id, isOn), secret);
}

export async function deleteMyCallLink(id: string) {
  await api.callLinks.remove(id);
  changeSecrets(({ [id]: _, ...others }) => others);
}

function mine({ id, name, inCall, expiresAt, approval }: CallLinkView, secret: Uint8Array): MyCallLink {
  return { id, secret, name: openCallLinkName(secret, name), inCall, expiresAt, approval };
}

function sealedName(secret: Uint8Array, name: string | null): string | null {
  return name ? sealCallLinkName(secret, name) : null;
}

function readSecrets(): Secrets {
  const stored = noted(db, KEY);
  try {
    const secrets = JSON.parse(stored ?? "{}");
    return isJsonObject(secrets) ? (secrets as Secrets) : {};
  } catch {
    return {};
  }
}

/** From what is stored now: a link may have been made while the service was asked. */
function changeSecrets(change: (secrets: Secrets) => Secrets) {
  note(db, KEY, JSON.stringify(change(readSecrets())));
}
