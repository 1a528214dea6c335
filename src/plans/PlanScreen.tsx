import { useLocalSearchParams } from "expo-router";
import { StyleSheet, View } from "react-native";
import { useDbQuery } from "../db/liveQuery";
import { t } from "../foundation/i18n";
import { GateOver } from "../locks/GateOver";
import { useChatClosed } from "../locks/LockedGate";
import { ILLUSTRATIONS } from "../ui/art";
import { Button } from "../ui/Button";
import { EmptyState } from "../ui/EmptyState";
import { ThemedView } from "../ui/Text";
import { useLeavePage } from "../ui/useLeavePage";
import { OpenPlan } from "./OpenPlan";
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
  if (plan) return <OpenPlan key={planId} plan={plan} onLeave={leave} />;
  return (
    <ThemedView style={[styles.fill, styles.gone]}>
      <EmptyState
        illustration={ILLUSTRATIONS.plans}
        title={t("This plan is gone")}
        text={t("Someone deleted it, or it is still on its way to this phone.")}
        action={<Button title={t("Back")} variant="secondary" onPress={leave} />}
      />
    </ThemedView>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 }, gone: { justifyContent: "center" } });
