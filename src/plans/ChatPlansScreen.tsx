/*
 * Lists the plans of one chat behind that chat's lock, with a button for a new one where the user
 * may add it. ChatPlansScreen takes the id from the route, and Plans does the rest. The list is
 * drawn from live queries on the local database; the sync engine is merely asked to load the
 * plans, and its answer is not used directly.
 */
import { router, Stack, useLocalSearchParams } from "expo-router";
import { useEffect } from "react";
import { ScrollView, StyleSheet } from "react-native";
import Animated, { FadeInDown } from "react-native-reanimated";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { useAuthStore } from "../auth/authStore";
import { useDbQuery } from "../db/liveQuery";
import { t } from "../foundation/i18n";
import { BehindChatLock } from "../locks/LockedGate";
import { maybeEngine } from "../sync/engineInUse";
import { ILLUSTRATIONS } from "../ui/art";
import { Button } from "../ui/Button";
import { EmptyState } from "../ui/EmptyState";
import { NavigationBarScrim } from "../ui/NavigationBarScrim";
import { ThemedView } from "../ui/Text";
import { Spacing } from "../ui/theme";
import { useDesktop } from "../ui/useDesktop";
import { useToday } from "../ui/useToday";
import { FLOATING_ROOM, FloatingButton } from "./FloatingButton";
import { PlanCard } from "./PlanCard";
import { mayChangePlans, plansIn, planTotals } from "./planQueries";
import { useArePlansKnown } from "./useArePlansKnown";

/** The plans of one chat. */
export function ChatPlansScreen() {
  const { id } = useLocalSearchParams<{ id: string }>();
  // The key makes Plans start afresh for another chat, so nothing kept for the last one carries
  // over.
  return (
    <BehindChatLock conversationId={id}>
      {/* Again, since a closed lock puts another title there. */}
      <Stack.Screen options={{ title: t("Plans") }} />
      <Plans key={id} id={id} />
    </BehindChatLock>
  );
}

function Plans({ id }: { id: string }) {
  const today = useToday();
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const isDesktop = useDesktop();
  const { bottom } = useSafeAreaInsets();
  const isKnown = useArePlansKnown(id);
  // The last argument names the tables whose changes run the query again, so the buttons come and
  // go with the right to plan.
  const mayPlan = useDbQuery(
    (db) => mayChangePlans(db, id, meId),
    [id, meId],
    ["conversations", "conversation_members", "users"],
  );
  // Reading plans and totals in one query keeps each card's two parts together. today is a
  // dependency because plansIn takes it: a new day reads the list again.
  const plans = useDbQuery(
    (db) => plansIn(db, id, today).map((plan) => ({ plan, totals: planTotals(db, plan.id, meId) })),
    [id, today, meId],
    ["plans", "plan_expenses", "plan_items"],
  );
  // There may be no engine, and then the plans stored here have to do. void drops the result,
  // which React would otherwise take for a clean-up function.
  useEffect(() => void maybeEngine()?.loadPlans(id), [id]);

  // Shared by the button of the empty state and the floating one, which never show together.
  const begin = () => router.navigate({ pathname: "/plan/edit", params: { conversationId: id } });
  // The padding at the end lets the last card scroll clear of the floating button. Cards enter 40
  // ms apart, so the fourth waits 120 ms.
  return (
    <ThemedView style={styles.fill}>
      <ScrollView
        contentContainerStyle={[
          styles.column,
          isDesktop && styles.wide,
          { paddingBottom: bottom + FLOATING_ROOM },
        ]}
      >
        {plans.length === 0 && (
          <EmptyState
            illustration={ILLUSTRATIONS.plans}
            title={t("Plan something together")}
            text={t("A trip, a weekend, a dinner: count down to it, split the costs and tick off the list.")}
            action={mayPlan && <Button title={t("New plan")} icon="sparkles" onPress={begin} />}
          />
        )}
        {plans.map(({ plan, totals }, place) => (
          <Animated.View key={plan.id} entering={FadeInDown.duration(240).delay(40 * place)}>
            <PlanCard
              {...{ plan, totals, isKnown, today }}
              onPress={() => router.navigate({ pathname: "/plan/[planId]", params: { planId: plan.id } })}
            />
          </Animated.View>
        ))}
      </ScrollView>
      <NavigationBarScrim />
      {mayPlan && plans.length > 0 && <FloatingButton title={t("New plan")} icon="add" onPress={begin} />}
    </ThemedView>
  );
}

/**
 * flexGrow stretches a short column to the full height, while a long one still scrolls.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  column: { flexGrow: 1, gap: Spacing.three, padding: Spacing.three },
  wide: { alignSelf: "center", maxWidth: 640, width: "100%" },
});
