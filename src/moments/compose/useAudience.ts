import { useFocusEffect } from "expo-router/react-navigation";
import { useCallback, useState } from "react";
import { planMoment } from "../../crypto/sealedMoments";
import { db } from "../../db/connection";
import { closeFriends, friendsFor } from "../../db/momentQueries";
import { api } from "../../foundation/endpoints";
import type { MomentAudience } from "../../model/moments";
import type { AudiencePlan } from "./shareMoment";

/** For whom the moment is, and what is known of these people: asked anew on coming back from the list. */
export function useAudience() {
  const [audience, setAudience] = useState<MomentAudience>("everyone");
  const [plan, setPlan] = useState<AudiencePlan | null>(null);
  const [closeCounts, setCloseCounts] = useState<{ sealed: number; clear: number } | null>(null);
  const [isListKnown, setListKnown] = useState(true);
  useFocusEffect(
    useCallback(() => {
      let isCurrent = true;
      const ifCurrent =
        <Answer>(take: (answer: Answer) => void) =>
        (answer: Answer) => {
          if (isCurrent) take(answer);
        };
      setPlan(null);
      // Without an answer nothing is said of it; sharing asks again.
      planMoment(db, audience).then(ifCurrent(setPlan), () => {});
      if (audience === "close") {
        const known = closeFriends(db);
        setListKnown(known !== null);
        const count = ({ userIds }: { userIds: string[] }) => {
          setListKnown(known !== null || userIds.length === 0);
          const countIn = (people: string[] | null) => userIds.filter((id) => people?.includes(id)).length;
          setCloseCounts({ sealed: countIn(known), clear: countIn(friendsFor(db, "everyone")) });
        };
        api.moments.closeFriends().then(ifCurrent(count), () => {});
      }
      return () => {
        isCurrent = false;
      };
    }, [audience]),
  );
  // In the clear it also reaches those who were added to the list on another device.
  const closeCount = closeCounts?.[plan?.sealed === false ? "clear" : "sealed"] ?? null;
  return { audience, setAudience, plan, setPlan, closeCount, isListKnown };
}
