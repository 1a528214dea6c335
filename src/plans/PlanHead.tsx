/*
 * Builds the top of a plan's page: a tall cover with its buttons, pill, title and dates, and below
 * it two cards with the money spent and the reader's own balance. The cards overlap the foot of
 * the cover, which reserves room for them. Until the totals are known both cards hold their place
 * with "…", so the layout doesn't jump when the figures arrive.
 */
import { router } from "expo-router";
import { StyleSheet, View } from "react-native";
import Animated, { FadeIn } from "react-native-reanimated";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { t } from "../foundation/i18n";
import { FittingText } from "../platform/FittingText";
import type { Color } from "../ui/colors";
import { IconButton } from "../ui/IconButton";
import { ThemedText } from "../ui/Text";
import { Fonts, Radius, Shadow, Spacing, useTheme } from "../ui/theme";
import { useDesktop } from "../ui/useDesktop";
import { formatMoney } from "./amounts";
import { PlanCover, PlanPill } from "./PlanCover";
import type { Plan, PlanTotals } from "./planQueries";
import { planDates } from "./planTime";
import { balanceColor, balanceShort, titleWithEmoji } from "./planWords";

interface PlanHeadProps {
  plan: Plan;
  totals: PlanTotals;
  /** False until the totals are true. */
  isKnown: boolean;
  today: string;
  /**
   * Decides only whether the pencil is drawn; Back is there either way.
   */
  mayChange: boolean;
  onLeave: () => void;
}

/** The plan's picture and name, and the two figures that everybody looks for. */
export function PlanHead({ plan, totals, isKnown, today, mayChange, onLeave }: PlanHeadProps) {
  const theme = useTheme();
  // The picture runs up behind the status bar, so the height of that bar is added to the cover's
  // padding to keep the buttons below it.
  const { top } = useSafeAreaInsets();
  const isDesktop = useDesktop();
  const { id: planId, currency } = plan;
  const { spentMinor, myBalance } = totals;
  const dates = planDates(plan, today);
  // The figures are a sibling of the cover and not its child, because `PlanCover` clips whatever
  // sticks out of it. Coming second, they are drawn over the picture. The balance keeps the plain
  // text colour until it is known, so a placeholder never looks like a debt or a credit.
  return (
    <View>
      <PlanCover cover={plan.cover} shadesTop style={[styles.cover, { paddingTop: top + Spacing.two }]}>
        <View style={styles.bar}>
          <CoverButton icon="arrow-back" label={t("Back")} onPress={onLeave} />
          {mayChange && (
            <CoverButton
              icon="pencil"
              label={t("Edit plan")}
              onPress={() => router.navigate({ pathname: "/plan/edit", params: { planId } })}
            />
          )}
        </View>
        <Animated.View
          entering={FadeIn.duration(300)}
          style={[styles.heading, isDesktop && [styles.wide, styles.inLine]]}
        >
          <PlanPill plan={plan} today={today} />
          <ThemedText type="display" accessibilityRole="header" numberOfLines={2} style={styles.title}>
            {titleWithEmoji(plan)}
          </ThemedText>
          {dates ? <ThemedText style={styles.dates}>{dates}</ThemedText> : null}
        </Animated.View>
      </PlanCover>
      <View style={[styles.figures, isDesktop && styles.wide]}>
        <Figure
          label={t("Spent")}
          value={isKnown ? formatMoney(spentMinor, currency) : "…"}
          color={theme.text}
        />
        <Figure
          label={t("You")}
          value={isKnown ? balanceShort(myBalance, currency) : "…"}
          color={isKnown ? balanceColor(myBalance, theme, theme.text) : theme.text}
        />
      </View>
    </View>
  );
}

interface CoverButtonProps {
  icon: "arrow-back" | "pencil";
  label: string;
  onPress: () => void;
}

/**
 * White on a dark, half-transparent ground, whatever the theme, since it lies on a picture and not
 * on the page.
 */
function CoverButton({ icon, label, onPress }: CoverButtonProps) {
  return (
    <IconButton
      icon={icon}
      variant="plain"
      color="#FFFFFF"
      iconSize={22}
      accessibilityLabel={label}
      onPress={onPress}
      style={styles.onCover}
    />
  );
}

/**
 * `accessible` joins label and value into one element, so a screen reader says "Spent" together
 * with its amount. Long amounts shrink instead of wrapping: at a scale of 0.4 the size of 22 can
 * go down to 8.8.
 */
function Figure({ label, value, color }: { label: string; value: string; color: Color }) {
  const theme = useTheme();
  return (
    <View
      accessible
      style={[
        styles.figure,
        { backgroundColor: theme.background, borderColor: theme.border },
        { ...Shadow.soft, shadowColor: theme.shadow },
      ]}
    >
      <ThemedText type="caption" secondary>
        {label}
      </ThemedText>
      <FittingText minimumFontScale={0.4} style={[styles.value, { color }]}>
        {value}
      </FittingText>
    </View>
  );
}

/** How far the figures reach into the picture. */
const OVERLAP = 28;

/**
 * `OVERLAP` is used twice and has to stay in step: the figures move up by 28, and the cover's
 * bottom padding grows by the same 28, so the title keeps its full `Spacing.three` of distance
 * from the cards. On a desktop, `wide` holds heading and figures to one centred column of at most
 * 640.
 */
const styles = StyleSheet.create({
  cover: {
    justifyContent: "space-between",
    minHeight: 280,
    paddingBottom: OVERLAP + Spacing.three,
    paddingHorizontal: Spacing.three,
  },
  wide: { alignSelf: "center", maxWidth: 640, width: "100%" },
  // With the figures below it, which begin at the column's padding.
  inLine: { paddingHorizontal: Spacing.three },
  bar: { flexDirection: "row", justifyContent: "space-between" },
  onCover: { backgroundColor: "rgba(8,10,24,0.45)" },
  heading: { gap: 6, paddingTop: Spacing.four },
  title: { color: "#FFFFFF" },
  dates: { color: "rgba(255,255,255,0.88)", fontFamily: Fonts.medium },
  figures: { flexDirection: "row", gap: 12, marginTop: -OVERLAP, paddingHorizontal: Spacing.three },
  figure: {
    borderRadius: Radius.lg,
    borderWidth: StyleSheet.hairlineWidth,
    flex: 1,
    gap: Spacing.half,
    paddingHorizontal: Spacing.three,
    paddingVertical: 12,
  },
  value: { fontFamily: Fonts.semibold, fontSize: 22, fontVariant: ["tabular-nums"], lineHeight: 28 },
});
