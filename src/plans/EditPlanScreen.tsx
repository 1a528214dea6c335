import { useLocalSearchParams } from "expo-router";
import { useDbQuery } from "../db/liveQuery";
import { KeptBehindLock } from "../locks/KeptBehindLock";
import { PlanEditor } from "./PlanEditor";
import { getPlan } from "./planQueries";

/** A new plan for a chat, or one to be changed. */
export function EditPlanScreen() {
  const { planId = "", conversationId = "" } = useLocalSearchParams<{
    planId?: string;
    conversationId?: string;
  }>();
  const plan = useDbQuery((db) => getPlan(db, planId), [planId], ["plans"]);
  const chatId = plan?.conversationId ?? conversationId;
  return (
    <KeptBehindLock conversationId={chatId}>
      <PlanEditor plan={plan} conversationId={chatId} />
    </KeptBehindLock>
  );
}
