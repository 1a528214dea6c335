/*
 * Turns friends and live meetups into what the map draws at one zoom. Friends at a meetup are
 * taken out first, and only the rest are sorted and grouped, so nobody appears twice. The ids of
 * users and messages tie the results back to their sources.
 */
import type { LiveMeetup } from "../../db/meetupQueries";
import type { User } from "../../db/peopleQueries";
import type { FriendOnMap } from "../shareQueries";
import { foldAtMeetups, type Group, groupOverlapping, LABEL_ZOOM, type PlacedItem } from "./mapGeometry";

/** One card is open at a time. */
export type Selection =
  { kind: "friend"; id: string } | { kind: "meetup"; id: string } | { kind: "group"; ids: string[] };

interface FriendItem extends PlacedItem {
  friend: FriendOnMap;
}

/**
 * In pixels on the screen, not metres, so groups change with the zoom.
 */
const NEAR_RADIUS = 84;
const FAR_RADIUS = 46;

/** What stands on the map: friends by themselves or in groups, and whoever is at a meetup with it. */
export function mapItems(
  friends: FriendOnMap[],
  meetups: LiveMeetup[],
  zoom: number,
  selectedId: string | null,
): { groups: Group<FriendItem>[]; standing: Map<string, User[]> } {
  const items = friends.map((friend) => ({ ...placeOf(friend), friend }));
  const { loose, at } = foldAtMeetups(items, meetups.map(meetupPlace));
  // Grouping lets earlier items lead: the selected friend, then whoever was located last.
  const byPriority = [...loose].sort(
    (a, b) =>
      Number(b.id === selectedId) - Number(a.id === selectedId) ||
      b.friend.location.recordedAt - a.friend.location.recordedAt,
  );
  const radius = zoom >= LABEL_ZOOM ? NEAR_RADIUS : FAR_RADIUS;
  // The selected friend neither joins a group nor gathers one.
  const pinned = new Set(selectedId === null ? [] : [selectedId]);
  const standing = new Map([...at].map(([id, people]) => [id, people.map(({ friend }) => friend.user)]));
  return { groups: groupOverlapping(byPriority, zoom, radius, pinned), standing };
}

export function placeOf({ user, location }: FriendOnMap): PlacedItem {
  return { id: user.id, lat: location.lat, lng: location.lng };
}

export function meetupPlace({ message, content }: LiveMeetup): PlacedItem {
  return { id: message.id, lat: content.lat, lng: content.lng };
}
