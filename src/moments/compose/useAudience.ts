import { useFocusEffect } from "expo-router/react-navigation";
import { useCallback, useState } from "react";
import { planMoment } from "../../crypto/sealedMoments";
import { db } from "../../db/connection";
import { closeFriends } from "../../db/momentQueries";
import { api } from "../../foundation/endpoints";
import type { MomentAudience } from "../../model/moments";
import type { AudiencePlan } from "./shareMoment";

/** For whom the moment is, and what is known of these people: asked anew on coming back from the list. */
export function useAudience() {
  const [audience, setAudience] = useState<MomentAudience>("everyone");
  const [plan, setPlan] = useState<AudiencePlan | null>(null);
  const [closeCount, setCloseCount] = useState<number | null>(null);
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
          setCloseCount(userIds.filter((id) => known?.includes(id)).length);
        };
        api.moments.closeFriends().then(ifCurrent(count), () => {});
      }
      return () => {
        isCurrent = false;
      };
    }, [audience]),
  );
  return { audience, setAudience, plan, setPlan, closeCount, isListKnown };
}
