import { ringReached } from "../../calls/callActions";
import type { CallState } from "../../model/callState";
import { type CallLayout, defaultLayout, stageUser } from "./layoutRules";
import type { RoomPerson } from "./roomPeople";

export type TileStatus = "connected" | "connecting" | "ringing" | "calling";

/** Somebody who is in the call, or is to come. */
export interface CallTile {
  userId: string;
  /** Null until they are in the media room. */
  person: RoomPerson | null;
  status: TileStatus;
}

/** What the person has chosen to see. */
export interface StageChoices {
  layout: CallLayout | null;
  pinnedId: string | null;
  /** With one other person: the own picture is the large one. */
  isSwapped: boolean;
}

export interface Picture {
  of: CallTile;
  isScreen: boolean;
}

/** What stands where. */
export interface Scene {
  others: CallTile[];
  me: CallTile | null;
  /** The only other person. */
  partner: CallTile | null;
  /** Null where there is nothing to choose. */
  layout: CallLayout | null;
  /** Fills the window, behind everything. */
  backdrop: Picture | null;
  /** In the small window. Somebody without a picture shows their face there. */
  inset: Picture | null;
  body:
    | { kind: "speaker"; stage: Picture; strip: CallTile[] }
    | { kind: "grid"; cells: CallTile[] }
    | { kind: "hero"; tile: CallTile }
    | null;
  canSwap: boolean;
  othersVideo: boolean;
}

/** In the order in which they came; those who are still to come stand last. */
export function callTiles(people: readonly RoomPerson[], call: CallState | null): CallTile[] {
  const tiles = new Map<string, CallTile>();
  const add = (userId: string, status: TileStatus, person: RoomPerson | null = null) => {
    if (!tiles.has(userId)) tiles.set(userId, { userId, person, status });
  };
  for (const person of people) add(person.id, "connected", person);
  for (const userId of call?.participants ?? []) add(userId, "connecting");
  for (const userId of call?.ringing ?? []) add(userId, ringReached(call!, userId) ? "ringing" : "calling");
  return [...tiles.values()];
}

interface SceneFacts {
  tiles: readonly CallTile[];
  meId: string;
  isVideo: boolean;
  isGroup: boolean;
  speakerId: string | null;
  choices: StageChoices;
}

export function sceneOf({ tiles, meId, isVideo, isGroup, speakerId, choices }: SceneFacts): Scene {
  const others = tiles.filter(({ userId }) => userId !== meId);
  const me = tiles.find(({ userId }) => userId === meId) ?? null;
  const own = me?.person?.camera ? { of: me, isScreen: false } : null;
  const sharer = others.findLast(({ person }) => person?.screen);
  const screen = sharer ? { of: sharer, isScreen: true } : null;
  const nothing = { others, me, partner: null, layout: null, backdrop: null, inset: null, body: null };
  const common = {
    ...nothing,
    canSwap: false,
    othersVideo: screen !== null || others.some(({ person }) => person?.camera),
  };

  if (others.length === 0) {
    if (own || !isGroup || !me) return { ...common, backdrop: own };
    return { ...common, body: { kind: "grid", cells: [me] } };
  }

  if (others.length === 1) {
    const partner = others[0]!;
    const seen = screen ?? (partner.person?.camera ? { of: partner, isScreen: false } : null);
    const duo = { ...common, partner, canSwap: own !== null };
    if (own && choices.isSwapped) {
      return { ...duo, backdrop: own, inset: seen ?? { of: partner, isScreen: false } };
    }
    if (seen) return { ...duo, backdrop: seen, inset: own };
    return { ...duo, inset: own, body: { kind: "hero", tile: partner } };
  }

  const connected = tiles.filter(({ status }) => status === "connected").length;
  const layout = screen ? "speaker" : (choices.layout ?? defaultLayout(isVideo, connected));
  if (layout === "grid") {
    return { ...common, layout, body: { kind: "grid", cells: me ? [...others, me] : others } };
  }
  const candidates = others.map(({ userId, person }) => ({ id: userId, video: Boolean(person?.camera) }));
  const stageId = stageUser({ pinned: choices.pinnedId, speaker: speakerId, people: candidates });
  const stage = screen ?? { of: others.find(({ userId }) => userId === stageId)!, isScreen: false };
  const strip = others.filter((tile) => screen || tile !== stage.of);
  return {
    ...common,
    layout: screen ? null : layout,
    inset: own,
    body: { kind: "speaker", stage, strip: own || !me ? strip : [...strip, me] },
  };
}

/** What of a tile can be seen. */
export function trackOf({ of: { person }, isScreen }: Picture) {
  return (isScreen ? person?.screen : person?.camera) ?? null;
}
