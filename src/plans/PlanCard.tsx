/*
 * Sums up one plan as a pressable card: the cover with its pill, title and dates above, and a line
 * of money and checklist facts below. The plan itself is drawn at once, while the money waits for
 * `isKnown`. The phase, the dates and the spoken label are all worked out from the same `today`,
 * so they can't disagree about the day.
 */
import { StyleSheet, View } from "react-native";
import { t } from "../foundation/i18n";
import { Icon, type IconName } from "../ui/Icon";
import { PressableScale } from "../ui/PressableScale";
import { ThemedText } from "../ui/Text";
import { Radius, Shadow, Spacing, useTheme } from "../ui/theme";
import { formatMoney } from "./amounts";
import { PlanCover, PlanPill } from "./PlanCover";
import type { Plan, PlanTotals } from "./planQueries";
import { planDates, planPhase, planWhen } from "./planTime";
import { balanceColor, balanceWords, titleWithEmoji } from "./planWords";

interface PlanCardProps {
  plan: Plan;
  totals: PlanTotals;
  /** False until the totals are true. */
  isKnown: boolean;
  today: string;
  onPress: () => void;
}

export function PlanCard({ plan, totals, isKnown, today, onPress }: PlanCardProps) {
  const theme = useTheme();
  const { currency } = plan;
  const { expenseCount, spentMinor, myBalance, itemCount, doneCount } = totals;
  const dates = planDates(plan, today);
  // Guards the amount and the balance together. Totals that aren't known yet count as no expenses
  // here, so no balance can show beside the loading text.
  const hasExpenses = isKnown && expenseCount > 0;
  // Reads "No expenses" while the totals are unknown as well, which is why the foot checks
  // `isKnown` again before it shows this.
  const spent = hasExpenses ? formatMoney(spentMinor, currency) : t("No expenses");
  return (
    <PressableScale
      accessibilityRole="button"
      accessibilityLabel={`${plan.title}, ${planWhen(plan, today)}`}
      scaleTo={0.98}
      onPress={onPress}
      style={[styles.card, { backgroundColor: theme.surface, ...Shadow.soft, shadowColor: theme.shadow }]}
    >
      <PlanCover cover={plan.cover} isDimmed={planPhase(plan, today) === "ended"} style={styles.cover}>
        <PlanPill plan={plan} today={today} />
        <View>
          <ThemedText type="heading" numberOfLines={1} style={styles.title}>
            {titleWithEmoji(plan)}
          </ThemedText>
          {dates ? (
            <ThemedText type="small" style={styles.dates}>
              {dates}
            </ThemedText>
          ) : null}
        </View>
      </PlanCover>
      <View style={styles.foot}>
        <Fact icon="wallet-outline" text={isKnown ? spent : t("Loading…")} />
        {hasExpenses && (
          <ThemedText
            type="small"
            style={[styles.strong, { color: balanceColor(myBalance, theme, theme.textSecondary) }]}
          >
            {balanceWords(myBalance, currency)}
          </ThemedText>
        )}
        {itemCount > 0 && <Fact icon="checkbox-outline" text={`${doneCount}/${itemCount}`} />}
      </View>
    </PressableScale>
  );
}

/**
 * The checklist passes its count as plain text: 2 done of 5 reads "2/5", and with no items the
 * caller leaves the fact out.
 */
function Fact({ icon, text }: { icon: IconName; text: string }) {
  const { textSecondary } = useTheme();
  return (
    <View style={styles.fact}>
      <Icon name={icon} size={16} color={textSecondary} />
      <ThemedText type="small" secondary>
        {text}
      </ThemedText>
    </View>
  );
}

/**
 * The card doesn't clip its content, so the cover rounds its own top corners, by the same radius
 * as the card. Change both together. An `aspectRatio` of 2 makes a cover 360 wide 180 high.
 */
const styles = StyleSheet.create({
  card: { borderRadius: Radius.lg },
  cover: {
    aspectRatio: 2,
    borderTopLeftRadius: Radius.lg,
    borderTopRightRadius: Radius.lg,
    justifyContent: "space-between",
    padding: Spacing.three,
  },
  title: { color: "#FFFFFF" },
  dates: { color: "rgba(255,255,255,0.85)" },
  foot: {
    alignItems: "center",
    columnGap: Spacing.three,
    flexDirection: "row",
    flexWrap: "wrap",
    justifyContent: "space-between",
    paddingHorizontal: Spacing.three,
    paddingVertical: 12,
    rowGap: Spacing.one,
  },
  fact: { alignItems: "center", flexDirection: "row", gap: 6 },
  strong: { fontWeight: "600" },
});
