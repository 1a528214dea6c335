import { useFocusEffect } from "expo-router/react-navigation";
import { useCallback, useRef, useState } from "react";
import { api } from "../foundation/endpoints";
import { errorMessage } from "../foundation/errorMessage";
import { ourAnswer } from "../foundation/ourAnswer";
import type { CommunityGroupView } from "../model/views";
import { toast } from "../ui/toast";

/**
 * The groups of a community, asked for anew each time the page shows: only the service knows those that the person is
 * not in. Null until it has answered.
 */
export function useCommunityGroups(communityId: string) {
  const [groups, setGroups] = useState<CommunityGroupView[] | null>(null);
  const lastLoad = useRef(0);

  const reload = useCallback(async () => {
    const load = ++lastLoad.current;
    try {
      const answer = ourAnswer(await api.conversations.communityGroups(communityId), "groups");
      if (load === lastLoad.current) setGroups(answer.groups);
    } catch (error) {
      if (load !== lastLoad.current) return;
      setGroups((known) => known ?? []);
      toast(errorMessage(error), "error");
    }
  }, [communityId]);

  useFocusEffect(
    useCallback(() => {
      void reload();
      return () => {
        lastLoad.current++;
      };
    }, [reload]),
  );
  return { groups, reload };
}
