import { ARRIVAL_RADIUS_M, distanceMeters } from "../../foundation/rules/meetupRules";
import type { MapBounds, MapPadding } from "../../platform/mapContract";

export interface Place {
  lat: number;
  lng: number;
}

export interface PlacedItem extends Place {
  id: string;
}

export interface Group<Item> {
  lead: Item;
  /** The lead first. */
  members: Item[];
}

/** From here on friends are labelled, and grouped from further apart. */
export const LABEL_ZOOM = 13.5;

/** Of the whole world at zoom 0, in pixels. */
const WORLD_SIZE = 512;
/** Beyond, the projection goes to infinity. */
const LAST_LATITUDE = 85.05;
const LEAST_FREE = 40;
const [FURTHEST, NEAREST] = [1, 18];

/** Web Mercator. */
export function worldPoint(lat: number, lng: number, zoom: number): { x: number; y: number } {
  const scale = WORLD_SIZE * 2 ** zoom;
  const sine = Math.sin((Math.max(-LAST_LATITUDE, Math.min(LAST_LATITUDE, lat)) * Math.PI) / 180);
  return {
    x: ((lng + 180) / 360) * scale,
    y: (0.5 - Math.log((1 + sine) / (1 - sine)) / (4 * Math.PI)) * scale,
  };
}

/** Earlier items lead. Pinned ones stay alone. */
export function groupOverlapping<Item extends PlacedItem>(
  items: Item[],
  zoom: number,
  radius: number,
  pinned: ReadonlySet<string> = new Set(),
): Group<Item>[] {
  const groups: (Group<Item> & { at: { x: number; y: number }; isOpen: boolean })[] = [];
  for (const item of items) {
    const at = worldPoint(item.lat, item.lng, zoom);
    const isOpen = !pinned.has(item.id);
    const near = isOpen
      ? groups.find((group) => group.isOpen && Math.hypot(group.at.x - at.x, group.at.y - at.y) < radius)
      : undefined;
    if (near) near.members.push(item);
    else groups.push({ lead: item, members: [item], at, isOpen });
  }
  return groups.map(({ lead, members }) => ({ lead, members }));
}

/** How far from the first the others are. */
export function spreadMeters([first, ...others]: Place[]): number {
  return Math.max(0, ...others.map((other) => distanceMeters(first, other)));
}

/** The padding as far as a screen has room for it: maps don't move for one that leaves nothing free. */
export function paddingWithin(width: number, height: number, padding: MapPadding): MapPadding {
  const { top, right, bottom, left } = padding;
  const across = Math.min(1, (width - LEAST_FREE) / (left + right));
  const down = Math.min(1, (height - LEAST_FREE) / (top + bottom));
  return { top: top * down, right: right * across, bottom: bottom * down, left: left * across };
}

/** Where the map will be once it shows these bounds in what is free of a screen. */
export function zoomToFit(bounds: MapBounds, width: number, height: number, padding: MapPadding): number {
  const [west, south, east, north] = bounds;
  const [start, end] = [worldPoint(north, west, 0), worldPoint(south, east, 0)];
  const free = {
    x: Math.max(LEAST_FREE, width - padding.left - padding.right),
    y: Math.max(LEAST_FREE, height - padding.top - padding.bottom),
  };
  const span = { x: Math.max(1e-9, Math.abs(end.x - start.x)), y: Math.max(1e-9, Math.abs(end.y - start.y)) };
  return Math.max(FURTHEST, Math.min(NEAREST, Math.log2(Math.min(free.x / span.x, free.y / span.y))));
}

/** From corner to corner. */
export function spanMeters([west, south, east, north]: MapBounds): number {
  return distanceMeters({ lat: south, lng: west }, { lat: north, lng: east });
}

export function boundsOf(places: Place[]): MapBounds | null {
  if (places.length === 0) return null;
  const [lats, lngs] = [places.map(({ lat }) => lat), places.map(({ lng }) => lng)];
  return [Math.min(...lngs), Math.min(...lats), Math.max(...lngs), Math.max(...lats)];
}

/** Whoever stands at a meetup is shown there. */
export function foldAtMeetups<Friend extends PlacedItem>(friends: Friend[], meetups: PlacedItem[]) {
  const loose: Friend[] = [];
  const at = new Map<string, Friend[]>();
  for (const friend of friends) {
    const meetup = meetups.find((place) => distanceMeters(friend, place) <= ARRIVAL_RADIUS_M);
    if (meetup) at.set(meetup.id, [...(at.get(meetup.id) ?? []), friend]);
    else loose.push(friend);
  }
  return { loose, at };
}
