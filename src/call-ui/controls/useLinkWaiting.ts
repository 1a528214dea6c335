import { useEffect, useState } from "react";
import { isMyCallLink } from "../../calls/myCallLinks";
import { api } from "../../foundation/endpoints";
import { errorMessage } from "../../foundation/errorMessage";
import { linkOf } from "../../links/linkCallId";
import type { CallLinkWaiter } from "../../model/calls";
import { toast } from "../../ui/toast";

export interface LinkWaiting {
  people: readonly CallLinkWaiter[];
  decide(person: CallLinkWaiter, admit: boolean): void;
}

const ASK_AGAIN_MS = 4000;
const NOBODY: readonly CallLinkWaiter[] = [];

/** Who waits to be let in, in a call on a link that was made on this phone. */
export function useLinkWaiting(conversationId: string): LinkWaiting {
  const linkId = linkOf(conversationId);
  const [people, setPeople] = useState(NOBODY);
  /** Answers that were asked for before the last decision still name that person. */
  const [decisions, setDecisions] = useState(0);
  useEffect(() => {
    if (!linkId || !isMyCallLink(linkId)) return;
    let isOver = false;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const ask = async () => {
      const answer = await api.callLinks.waiting(linkId).catch(() => null); // asked again soon
      if (isOver) return;
      if (answer) setPeople(answer.people);
      timer = setTimeout(() => void ask(), ASK_AGAIN_MS);
    };
    timer = setTimeout(() => void ask(), decisions ? ASK_AGAIN_MS : 0);
    return () => {
      isOver = true;
      clearTimeout(timer);
    };
  }, [linkId, decisions]);

  return {
    people,
    decide({ userId, guest }, admit) {
      if (!linkId) return;
      setPeople((now) => now.filter((person) => person.userId !== userId));
      setDecisions((count) => count + 1);
      api.callLinks
        .admit(linkId, userId, admit, guest === true)
        .catch((error) => toast(errorMessage(error), "error"));
    },
  };
}
