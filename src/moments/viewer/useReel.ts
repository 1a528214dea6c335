/*
 * Keeps the reel on screen and moves it on: to the next moment, then to the next person with
 * something new, and at the end it calls leave. The moment on screen follows from the reel's list
 * and index; effects note it as seen and bring the page's address up to the person shown.
 */
import { router } from "expo-router";
import { useIsFocused } from "expo-router/react-navigation";
import { useEffect, useMemo, useState } from "react";
import { db } from "../../db/connection";
import type { User } from "../../db/peopleQueries";
import { type ShownMoment, shownMomentGroups } from "../shownMoments";
import { finishNoting, noteView } from "./noteViews";
import { nextPerson, openReel, withoutMoment } from "./reel";

interface Viewing {
  /** Whose moments come first. */
  userId: string;
  meId: string;
  usersById: ReadonlyMap<string, User>;
  leave: () => void;
}

const ADDRESS_WAIT_MS = 500;

/** Goes through one person's moments, then through those of everybody who has something new. */
export function useReel({ userId, meId, usersById, leave }: Viewing) {
  const [reel, setReel] = useState(() => openReel(shownMomentGroups(db, meId), userId));
  const { moments, index } = reel;
  const current: ShownMoment | undefined = moments[index];
  const nextId = useMemo(
    () => nextPerson(reel, meId, (id) => usersById.get(id)?.blocked ?? false),
    [reel, meId, usersById],
  );
  // What advance would show next, as far as is known now; undefined when nobody follows.
  const ahead = moments[index + 1] ?? (nextId ? firstOf(openReel(reel.groups, nextId)) : undefined);

  const advance = () => {
    if (index + 1 < moments.length) return setReel({ ...reel, index: index + 1 });
    // A view that is still waiting has to be written down before the groups are read again, or the
    // moment just seen would count as new.
    finishNoting();
    const next = nextId && openReel(shownMomentGroups(db, meId), nextId);
    if (next && next.moments.length > 0) setReel(next);
    else leave();
  };
  const isFocused = useIsFocused();
  useEffect(() => {
    // No moment is left when the reel was empty from the start or its last one was dropped.
    if (!current && isFocused) leave();
  }, [current, isFocused, leave]);
  // Your own moments, and those already viewed when the reel was opened, aren't noted.
  const newId = current && current.userId !== meId && !current.viewed ? current.id : null;
  useEffect(() => {
    if (newId) noteView(newId);
  }, [newId]);
  useEffect(() => {
    if (reel.userId === userId) return;
    // All pages are drawn anew with it, which would hold up the next moment.
    const timer = setTimeout(() => router.setParams({ userId: reel.userId }), ADDRESS_WAIT_MS);
    return () => clearTimeout(timer);
  }, [reel.userId, userId]);

  return {
    ...{ reel, current, ahead, advance },
    /** False at the first one. */
    goBack: () => {
      if (index > 0) setReel({ ...reel, index: index - 1 });
      return index > 0;
    },
    // Works on the latest reel, since a deletion can finish after the person has moved on.
    drop: (momentId: string) => setReel((latest) => withoutMoment(latest, momentId)),
  };
}

function firstOf({ moments, index }: { moments: readonly ShownMoment[]; index: number }) {
  return moments[index] as ShownMoment | undefined;
}
