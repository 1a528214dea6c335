import { useEffect, useEffectEvent } from "react";
import type { LiveMeetup } from "../../db/meetupQueries";
import { ARRIVAL_RADIUS_M, distanceMeters, isArrivalTime } from "../../foundation/rules/meetupRules";
import { RSVP_PREFIX } from "../../model/answerReactions";
import { rsvpKey } from "../../model/contentRules";
import { location } from "../../platform/location";
import { getEngine } from "../../sync/engineInUse";

const PACE = { distanceM: 40 };

/** Says "here" for somebody who is on the way to a meetup, once they are at the place around its time. */
export function useArrival(meetups: LiveMeetup[], meId: string, now: number, isAllowed: boolean) {
  const awaited = meetups.filter(
    ({ at, answers }) => ["going", "omw"].includes(answers[meId]) && isArrivalTime(at, now),
  );
  const arrive = useEffectEvent((place: { lat: number; lng: number }) => {
    for (const { message, content } of awaited) {
      if (distanceMeters(place, content) > ARRIVAL_RADIUS_M) continue;
      getEngine().chooseAnswer(message.id, rsvpKey("here"), RSVP_PREFIX, false);
    }
  });
  // By their names: the list is a new one at each tick of the clock, and the watch would begin anew.
  const ids = awaited.map(({ message }) => message.id).join();
  useEffect(() => {
    if (!isAllowed || ids === "") return;
    const watching = location.watch(PACE, (fix) => arrive(fix));
    return () => {
      watching.then(
        (stop) => stop(),
        () => {}, // it never began
      );
    };
  }, [isAllowed, ids]);
}
