import { Stack, useLocalSearchParams } from "expo-router";
import { useDbQuery } from "../db/liveQuery";
import { t } from "../foundation/i18n";
import { KeptBehindLock } from "../locks/KeptBehindLock";
import { Screen } from "../ui/Screen";
import { ExpenseEditor } from "./ExpenseEditor";
import { getPlan } from "./planQueries";

/** Something that was paid: new, or to be put right. */
export function ExpenseScreen() {
  const { planId, expenseId } = useLocalSearchParams<{ planId: string; expenseId?: string }>();
  const plan = useDbQuery((db) => getPlan(db, planId), [planId], ["plans"]);
  return (
    <KeptBehindLock conversationId={plan?.conversationId ?? ""}>
      {plan ? (
        <ExpenseEditor plan={plan} expenseId={expenseId} />
      ) : (
        <Screen header>
          <Stack.Screen options={{ title: t("Expense") }} />
        </Screen>
      )}
    </KeptBehindLock>
  );
}
