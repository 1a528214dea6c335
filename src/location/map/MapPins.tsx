/*
 * Places the markers on the map: each component here wraps one in a MapPin with its id, position,
 * spoken label and press handler. All are memoized, but not alike. FriendPin compares all its
 * props, while GroupPin and MeetupPin leave their callbacks out of the comparison. Callers must
 * therefore pass callbacks that go on working after later renders.
 */
import { memo } from "react";
import type { LiveMeetup } from "../../db/meetupQueries";
import type { User } from "../../db/peopleQueries";
import { meetupWhen } from "../../foundation/rules/meetupRules";
import { MapPin } from "../../platform/MapView";
import { sharerNames } from "../live/sharerNames";
import type { FriendOnMap } from "../shareQueries";
import { FriendMarker, friendMarkerOffset } from "./FriendMarker";
import { GroupMarker } from "./GroupMarker";
import { MeetupMarker } from "./MeetupMarker";

// Each is drawn anew for its own changes alone: a chat can have a hundred people on the move.

interface FriendPinProps {
  friend: FriendOnMap;
  now: number;
  isSelected: boolean;
  /** Shows its label. */
  isExpanded: boolean;
  /**
   * Part of the comparison: a new function at each render would draw each friend again.
   */
  onSelect: (userId: string) => void;
}

/**
 * `pin` gathers `isExpanded` and `onSelect`. The one `isExpanded` sets both the offset and
 * `compact`, which keeps the tip on the place.
 */
export const FriendPin = memo(function FriendPin({ friend, now, isSelected, ...pin }: FriendPinProps) {
  const { user, location } = friend;
  return (
    <MapPin
      id={user.id}
      lat={location.lat}
      lng={location.lng}
      offset={friendMarkerOffset(pin.isExpanded)}
      isSelected={isSelected}
      label={user.displayName}
      onPress={() => pin.onSelect(user.id)}
    >
      <FriendMarker
        {...{ user, now }}
        recordedAt={location.recordedAt}
        selected={isSelected}
        compact={!pin.isExpanded}
      />
    </MapPin>
  );
});

interface GroupPinProps {
  /** The first stands where the group does. */
  members: FriendOnMap[];
  onOpen: (members: FriendOnMap[]) => void;
}

/**
 * Drawn anew only when the members differ. A new `onOpen` alone is ignored, so the first one has
 * to stay usable.
 */
export const GroupPin = memo(
  function GroupPin({ members, onOpen }: GroupPinProps) {
    // Needs at least one member: an empty list would throw here. The first gives the id and the
    // position, so another order can move the pin.
    const [{ user, location }] = members;
    return (
      <MapPin
        id={`group-${user.id}`}
        lat={location.lat}
        lng={location.lng}
        label={sharerNames(members)}
        onPress={() => onOpen(members)}
      >
        <GroupMarker users={members.map((member) => member.user)} />
      </MapPin>
    );
  },
  (before, after) => isSameList(before.members, after.members),
);

interface MeetupPinProps {
  meetup: LiveMeetup;
  now: number;
  isSelected: boolean;
  /** Friends who stand there. */
  people: User[] | undefined;
  onSelect: (messageId: string) => void;
}

/**
 * The list of people is compared item by item, so an equal new array draws nothing, and a missing
 * list counts as an empty one. `onSelect` is not compared.
 */
export const MeetupPin = memo(
  function MeetupPin({ meetup, now, isSelected, people, onSelect }: MeetupPinProps) {
    const { message, content, at, answers } = meetup;
    // Goes by what people answered, not by where they are; the latter is `people`.
    const arrived = Object.values(answers).filter((answer) => answer === "here").length;
    return (
      <MapPin
        id={`meetup-${message.id}`}
        lat={content.lat}
        lng={content.lng}
        isSelected={isSelected}
        label={`${content.title}, ${meetupWhen(at, now)}`}
        onPress={() => onSelect(message.id)}
      >
        <MeetupMarker {...{ at, now, arrived, people }} title={content.title} selected={isSelected} />
      </MapPin>
    );
  },
  (before, after) =>
    before.meetup === after.meetup &&
    before.now === after.now &&
    before.isSelected === after.isSelected &&
    isSameList(before.people ?? [], after.people ?? []),
);

/**
 * Same items in the same order, by identity. The lengths must be compared first: `every` alone
 * would call [a] and [a, b] the same.
 */
function isSameList<Item>(a: Item[], b: Item[]): boolean {
  return a.length === b.length && a.every((item, place) => item === b[place]);
}
