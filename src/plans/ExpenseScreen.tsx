import { Stack, useLocalSearchParams } from "expo-router";
import { useDbQuery } from "../db/liveQuery";
import { t } from "../foundation/i18n";
import { KeptBehindLock } from "../locks/KeptBehindLock";
import { useLeavePage } from "../ui/useLeavePage";
import { ExpenseEditor } from "./ExpenseEditor";
import { PlanGone } from "./PlanGone";
import { getExpense, getPlan } from "./planQueries";

/** Something that was paid: new, or to be put right. */
export function ExpenseScreen() {
  const { planId, expenseId } = useLocalSearchParams<{ planId: string; expenseId?: string }>();
  // What still waits for a connection may have gone to another plan since the list was drawn.
  const plan = useDbQuery(
    (db) => getPlan(db, getExpense(db, expenseId ?? "")?.planId ?? planId),
    [planId, expenseId],
    ["plans", "plan_expenses"],
  );
  const leave = useLeavePage();
  return (
    <KeptBehindLock conversationId={plan?.conversationId ?? ""}>
      {plan ? (
        <ExpenseEditor plan={plan} expenseId={expenseId} />
      ) : (
        <>
          <Stack.Screen options={{ title: t("Expense") }} />
          <PlanGone onLeave={leave} />
        </>
      )}
    </KeptBehindLock>
  );
}
