/*
 * Draws a bar above the messages with one plan of the chat, its time and a short state of its
 * costs or tasks. A live query picks the plan and adds up its totals, planWhen puts the time into
 * words and stateOf does the same for the totals. Pressing the bar opens the plan's own screen.
 * Without a plan to show, nothing is rendered.
 */
import { Image } from "expo-image";
import { router } from "expo-router";
import { StyleSheet, View } from "react-native";
import { useDbQuery } from "../../db/liveQuery";
import { t } from "../../foundation/i18n";
import { formatMoney } from "../../plans/amounts";
import { bannerPlan, type PlanTotals, planTotals } from "../../plans/planQueries";
import { planWhen } from "../../plans/planTime";
import { titleWithEmoji } from "../../plans/planWords";
import { useArePlansKnown } from "../../plans/useArePlansKnown";
import { coverFor } from "../../ui/art";
import { PressableScale } from "../../ui/PressableScale";
import { ThemedText } from "../../ui/Text";
import { TopBar } from "../../ui/TopBar";
import { Spacing, useTheme } from "../../ui/theme";
import { useToday } from "../../ui/useToday";
import { useChatControls } from "../chatControls";

/** Keeps the plan that is on, or comes next, above the messages. */
export function PlanBanner() {
  const theme = useTheme();
  const { id: conversationId, meId } = useChatControls();
  // Goes into the query as well as into planWhen, so a new day both chooses the plan again and
  // rewords its time.
  const today = useToday();
  // Affects the second line alone: until the plans are known, totals could be incomplete, so
  // "Loading…" stands in their place while the title and time already show.
  const isKnown = useArePlansKnown(conversationId);
  // Totals are worked out only once a plan was found; otherwise the empty result passes through
  // and the banner stays away. The expenses and items tables are named beside the plans because
  // the totals change with them even when the plan's own row doesn't.
  const shown = useDbQuery(
    (db) => {
      const plan = bannerPlan(db, conversationId, today);
      return plan && { plan, totals: planTotals(db, plan.id, meId) };
    },
    [conversationId, today, meId],
    ["plans", "plan_expenses", "plan_items"],
  );

  if (!shown) return null;
  const { plan, totals } = shown;
  const value = planWhen(plan, today);
  return (
    <TopBar>
      <PressableScale
        accessibilityRole="button"
        accessibilityLabel={t("{title}, {value}. Open the plan", { title: plan.title, value })}
        scaleTo={1}
        onPress={() => router.navigate({ pathname: "/plan/[planId]", params: { planId: plan.id } })}
        style={styles.bar}
      >
        <Image
          accessibilityLabel=""
          source={coverFor(plan.cover).source}
          contentFit="cover"
          style={styles.cover}
        />
        <View style={styles.lines}>
          <ThemedText type="bodyStrong" numberOfLines={1} style={styles.title}>
            {titleWithEmoji(plan)}
            <ThemedText type="bodyStrong" style={[styles.title, { color: theme.accent }]}>
              {` · ${value}`}
            </ThemedText>
          </ThemedText>
          <ThemedText type="small" secondary numberOfLines={1}>
            {isKnown ? stateOf(totals, plan.currency) : t("Loading…")}
          </ThemedText>
        </View>
      </PressableScale>
    </TopBar>
  );
}

/**
 * Costs come before the list: items are mentioned only while there are no expenses. With 0
 * expenses and 2 of 5 items done it says "2 of 5 done"; with neither it invites the person to
 * start.
 */
function stateOf(totals: PlanTotals, currency: string): string {
  const { expenseCount, spentMinor, myBalance, itemCount, doneCount } = totals;
  if (expenseCount === 0) {
    return itemCount > 0
      ? t("{doneCount} of {itemCount} done", { doneCount, itemCount })
      : t("Tap to split costs and make a list");
  }
  const spent = formatMoney(spentMinor, currency);
  // The sign is told in words, so the amount goes without it: a balance of -1000 becomes "you owe"
  // and the money text for 1000.
  const amount = formatMoney(Math.abs(myBalance), currency);
  // Zero has to be caught before the sign is tested, or a settled person would read that they owe
  // nothing.
  if (myBalance === 0) return t("{spent} spent", { spent });
  return myBalance > 0
    ? t("{spent} spent · you get {amount}", { spent, amount })
    : t("{spent} spent · you owe {amount}", { spent, amount });
}

const styles = StyleSheet.create({
  bar: {
    alignItems: "center",
    flexDirection: "row",
    gap: 12,
    minHeight: 52,
    outlineOffset: -2,
    paddingHorizontal: Spacing.three,
    paddingVertical: Spacing.two,
  },
  cover: { borderRadius: 6, height: 30, width: 44 },
  lines: { flex: 1, minWidth: 0 },
  title: { fontSize: 14, lineHeight: 19 },
});
