import { db } from "../../db/connection";
import { markMomentViewed } from "../../db/momentQueries";
import { accountInUse } from "../../foundation/accountInUse";
import { api } from "../../foundation/endpoints";

/** Until the moment has faded in: writing it down would hold that up. */
const WAIT_MS = 250;

let waiting: (() => void) | null = null;

/** It counts as seen from now on, whether or not its picture comes. */
export function noteView(momentId: string) {
  finishNoting();
  const account = accountInUse();
  const timer = setTimeout(finishNoting, WAIT_MS);
  waiting = () => {
    clearTimeout(timer);
    if (!account.isCurrent()) return;
    markMomentViewed(db, momentId);
    api.moments.view(momentId).catch(() => {}); // its author hears of it another time, or never
  };
}

/** For those who are about to read who has something new. */
export function finishNoting() {
  const note = waiting;
  waiting = null;
  note?.();
}
