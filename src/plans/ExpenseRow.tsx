import { memo } from "react";
import { StyleSheet, Text, View } from "react-native";
import type { User } from "../db/peopleQueries";
import { t } from "../foundation/i18n";
import { localDate } from "../foundation/rules/days";
import { ROW_FOCUS } from "../platform/RowKeys";
import type { Color, Theme } from "../ui/colors";
import { datePiece } from "../ui/datePieces";
import { Icon } from "../ui/Icon";
import { PressableScale } from "../ui/PressableScale";
import { ThemedText, TypeScale } from "../ui/Text";
import { Fonts, Radius, Spacing, useTheme } from "../ui/theme";
import { formatMoney } from "./amounts";
import { categoryFor } from "./planChoices";
import { type Expense, myEffect } from "./planQueries";
import { balanceColor, balanceShort } from "./planWords";
import { firstName } from "./usePlanPeople";

/** Above the entries of one day. */
export function DayHeading({ day, today }: { day: string; today: string }) {
  const isThisYear = day.slice(0, 4) === today.slice(0, 4);
  const date = datePiece(isThisYear ? "shortDay" : "shortDayOfYear", localDate(day));
  return (
    <ThemedText type="caption" secondary accessibilityRole="header" style={styles.day}>
      {day === today ? t("Today") : date}
    </ThemedText>
  );
}

interface ExpenseRowProps extends ContentProps {
  /** In the card of its day. */
  isFirst: boolean;
  isLast: boolean;
}

export function ExpenseRow({ isFirst, isLast, ...content }: ExpenseRowProps) {
  const theme = useTheme();
  const look = { backgroundColor: theme.surface, borderColor: theme.border };
  return (
    <View style={[styles.piece, look, isFirst && styles.first, isLast && styles.last]}>
      <Content {...content} />
    </View>
  );
}

interface ContentProps {
  expense: Expense;
  currency: string;
  usersById: ReadonlyMap<string, User>;
  meId: string;
  /** The same function each time. Absent for who may change nothing. */
  onOpen?: (expense: Expense) => void;
}

/** By itself, since an entry that comes before it only changes the corners. */
const Content = memo(function Content({ expense, currency, usersById, meId, onOpen }: ContentProps) {
  const theme = useTheme();
  const { kind, category, receiptBlobId } = expense;
  const isPayment = kind === "transfer";
  const nameOf = (id: string | undefined) => firstName(usersById.get(id ?? ""), t("someone"));
  const title = isPayment
    ? paymentTitle(expense, nameOf, meId)
    : expense.title || categoryFor(category).label;
  const payer = expense.paidBy === meId ? t("you") : nameOf(expense.paidBy);
  const amount = formatMoney(expense.amountMinor, currency);
  // A payment says by itself what it means. It pays a debt, and "you owe" beside it would say the opposite.
  const meaning = isPayment ? null : meaningFor(meId, expense, currency, theme);
  // Plain texts in one look each: a row has to be drawn within a frame while the list scrolls.
  const content = (
    <>
      {isPayment ? (
        <View style={[styles.tile, styles.centered, { backgroundColor: `${theme.success}22` }]}>
          <Icon name="swap-horizontal" size={20} color={theme.success} />
        </View>
      ) : (
        <Text
          aria-hidden
          allowFontScaling={false}
          style={[styles.tile, { backgroundColor: theme.accentSoft }]}
        >
          {categoryFor(category).emoji}
        </Text>
      )}
      <View style={styles.words}>
        <Text numberOfLines={1} style={[styles.strong, { color: theme.text }]}>
          {title}
        </Text>
        <Text numberOfLines={1} style={[styles.small, { color: theme.textSecondary }]}>
          {isPayment ? t("Payment") : t("Paid by {value}", { value: payer })}
          {receiptBlobId && " "}
          {receiptBlobId && <Icon name="receipt-outline" size={13} color={theme.textSecondary} />}
        </Text>
      </View>
      <View style={styles.amounts}>
        <Text style={[styles.strong, styles.figures, { color: theme.text }]}>{amount}</Text>
        {meaning && (
          <Text style={[styles.small, styles.figures, { color: meaning.color }]}>{meaning.text}</Text>
        )}
      </View>
    </>
  );
  if (!onOpen) return <View style={styles.row}>{content}</View>;
  return (
    <PressableScale
      accessibilityRole="button"
      accessibilityLabel={`${isPayment ? t("Payment") : title}, ${amount}`}
      {...ROW_FOCUS}
      scaleTo={0.99}
      dimTo={0.85}
      onPress={() => onOpen(expense)}
      style={styles.row}
    >
      {content}
    </PressableScale>
  );
});

function paymentTitle(
  { paidBy, parts }: Expense,
  nameOf: (id: string | undefined) => string,
  meId: string,
): string {
  const payeeId = parts[0]?.userId;
  if (paidBy === meId) return t("You paid {payee}", { payee: payeeId === meId ? t("You") : nameOf(payeeId) });
  if (payeeId === meId) return t("{payer} paid you", { payer: nameOf(paidBy) });
  return t("{value} paid {value2}", { value: nameOf(paidBy), value2: nameOf(payeeId) });
}

function meaningFor(
  meId: string,
  expense: Expense,
  currency: string,
  theme: Theme,
): { text: string; color: Color } {
  const effect = myEffect(expense, meId);
  const color = balanceColor(effect, theme, theme.textTertiary);
  if (effect !== 0) return { text: balanceShort(effect, currency), color };
  const isInvolved = expense.paidBy === meId || expense.parts.some(({ userId }) => userId === meId);
  return { text: isInvolved ? t("your share") : t("not involved"), color };
}

const TILE = 40;

const styles = StyleSheet.create({
  day: {
    marginHorizontal: Spacing.three + Spacing.one,
    paddingBottom: Spacing.two,
    paddingTop: Spacing.three,
  },
  piece: { borderTopWidth: StyleSheet.hairlineWidth, marginHorizontal: Spacing.three },
  first: { borderTopLeftRadius: Radius.lg, borderTopRightRadius: Radius.lg, borderTopWidth: 0 },
  last: { borderBottomLeftRadius: Radius.lg, borderBottomRightRadius: Radius.lg },
  row: {
    alignItems: "center",
    borderRadius: Radius.lg,
    columnGap: 12,
    flexDirection: "row",
    flexWrap: "wrap", // for large letters
    justifyContent: "flex-end",
    outlineOffset: -2,
    paddingHorizontal: Spacing.three,
    paddingVertical: 11,
  },
  tile: {
    borderRadius: Radius.md,
    fontFamily: Fonts.regular,
    fontSize: 20,
    height: TILE,
    lineHeight: TILE,
    overflow: "hidden",
    textAlign: "center",
    width: TILE,
  },
  centered: { alignItems: "center", justifyContent: "center" },
  words: { flexBasis: 96, flexGrow: 1, flexShrink: 1 },
  strong: TypeScale.bodyStrong,
  small: TypeScale.small,
  amounts: { alignItems: "flex-end" },
  figures: { fontVariant: ["tabular-nums"], textAlign: "right" },
});
