/*
 * Takes the plan's id from the route and shows the gate of a closed chat, the open plan, or the
 * notice that it is gone, following the database as it changes.
 */
import { useLocalSearchParams } from "expo-router";
import { StyleSheet, View } from "react-native";
import { useDbQuery } from "../db/liveQuery";
import { GateOver } from "../locks/GateOver";
import { useChatClosed } from "../locks/LockedGate";
import { useLeavePage } from "../ui/useLeavePage";
import { OpenPlan } from "./OpenPlan";
import { PlanGone } from "./PlanGone";
import { getPlan } from "./planQueries";

export function PlanScreen() {
  const { planId } = useLocalSearchParams<{ planId: string }>();
  const plan = useDbQuery((db) => getPlan(db, planId), [planId], ["plans"]);
  const isClosed = useChatClosed(plan?.conversationId ?? "");
  const leave = useLeavePage();
  if (isClosed) {
    return (
      <View style={styles.fill}>
        <GateOver onClose={leave} />
      </View>
    );
  }
  // The key makes another plan start afresh instead of inheriting the state of the one before.
  if (plan) return <OpenPlan key={planId} plan={plan} onLeave={leave} />;
  return <PlanGone onLeave={leave} />;
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
