/*
 * Shows the balances of a plan as bars and, below them, the payments that would settle them.
 * Balances sorts the people, scales the bars and gets the payments from settleUp; BalanceRow and
 * PaymentCard draw one entry each. Nothing is recorded here: a tap on Paid hands the payment to
 * onSettle, and the picture changes once the parent passes new balances.
 */
import { Fragment } from "react";
import { StyleSheet, View } from "react-native";
import Animated, { FadeInDown } from "react-native-reanimated";
import type { User } from "../db/peopleQueries";
import { t } from "../foundation/i18n";
import { type Payment, settleUp } from "../model/money";
import { Avatar } from "../ui/Avatar";
import { Button } from "../ui/Button";
import { Card } from "../ui/controls/Card";
import { Divider } from "../ui/controls/Divider";
import { Icon } from "../ui/Icon";
import { ThemedText } from "../ui/Text";
import { Fonts, Spacing, useTheme } from "../ui/theme";
import { formatMoney } from "./amounts";
import { balanceColor } from "./planWords";
import { firstName } from "./usePlanPeople";

/**
 * Rows are made from people, payments from balances. Somebody who is only in balances gets no row,
 * but can still turn up on a payment card.
 */
interface BalancesProps {
  balances: ReadonlyMap<string, number>;
  people: readonly User[];
  currency: string;
  meId: string;
  /** Absent for who may change nothing here. */
  onSettle?: (payment: Payment) => void;
}

/** How far everybody is ahead or behind, and the payments that would make them even. */
export function Balances({ balances, people, currency, meId, onSettle }: BalancesProps) {
  // The highest balance comes first and the lowest last; who has no entry counts as 0. Since map
  // makes a new array, sorting leaves the people of the parent in their order.
  const rows = people
    .map((person) => ({ person, balance: balances.get(person.id) ?? 0 }))
    .sort((a, b) => b.balance - a.balance);
  // The 1 prevents a division of 0 by 0 when everybody is even. Balances of 3000, -1000 and -2000
  // give 3000, and so bars of a full, a third and two thirds of the track.
  const largest = Math.max(1, ...rows.map(({ balance }) => Math.abs(balance)));
  // A copy, so that the parent's map stays as it is whatever settleUp does with its own.
  const payments = settleUp(new Map(balances));
  // A payment's key is made of payer and payee, which relies on settleUp giving no more than one
  // payment for the same two in the same direction. Each card enters 30 ms after the one above it.
  return (
    <View style={styles.column}>
      <Card padded={false}>
        {rows.map(({ person, balance }, place) => (
          <Fragment key={person.id}>
            {place > 0 && <Divider inset={Spacing.three + AVATAR + 12} />}
            <BalanceRow
              person={person}
              name={person.id === meId ? t("You") : person.displayName}
              balance={balance}
              share={Math.abs(balance) / largest}
              currency={currency}
            />
          </Fragment>
        ))}
      </Card>
      <ThemedText type="caption" secondary accessibilityRole="header" style={styles.caption}>
        {t("SETTLE UP")}
      </ThemedText>
      {payments.length === 0 ? (
        <Card style={styles.even}>
          <ThemedText style={styles.party}>🎉</ThemedText>
          <ThemedText type="bodyStrong">{t("Everyone is even.")}</ThemedText>
        </Card>
      ) : (
        <>
          {payments.map((payment, place) => (
            <Animated.View
              key={`${payment.from} ${payment.to}`}
              entering={FadeInDown.duration(200).delay(30 * place)}
            >
              <PaymentCard {...{ payment, people, currency, meId, onSettle }} />
            </Animated.View>
          ))}
          <ThemedText type="small" secondary style={styles.hint}>
            {t("Pay back however you like, then tap Paid so everyone sees it.")}
          </ThemedText>
        </>
      )}
    </View>
  );
}

/**
 * Also part of the divider's inset, with the row's padding and its gap of 12: the line starts
 * where the words do.
 */
const AVATAR = 34;
/** Of the track, so that a small balance still shows. */
const SHORTEST_BAR = 0.04;

interface BalanceRowProps {
  person: User;
  /**
   * Apart from the person, because one's own row says "You" while the avatar still gets the
   * display name.
   */
  name: string;
  /**
   * Signed: the amount shows its sign, whereas the bar's length comes from share alone.
   */
  balance: number;
  /** Of the largest balance. */
  share: number;
  currency: string;
}

/**
 * The row is one element for screen readers, so name and amount are read together. A share of 0.5
 * fills half the track, one of 0.01 is raised to 4%, and a balance of 0 draws no bar at all.
 */
function BalanceRow({ person, name, balance, share, currency }: BalanceRowProps) {
  const theme = useTheme();
  const color = balanceColor(balance, theme, theme.textTertiary);
  return (
    <View accessible style={styles.row}>
      <Avatar id={person.id} name={person.displayName} size={AVATAR} avatarBlobId={person.avatarBlobId} />
      <View style={styles.words}>
        <View style={styles.line}>
          <ThemedText type="bodyStrong" numberOfLines={1} style={styles.name}>
            {name}
          </ThemedText>
          <ThemedText type="bodyStrong" style={[styles.amount, { color }]}>
            {balance === 0 ? t("even") : formatMoney(balance, currency, { sign: true })}
          </ThemedText>
        </View>
        <View style={[styles.track, { backgroundColor: theme.surfaceRaised }]}>
          {balance !== 0 && (
            <View
              style={[
                styles.bar,
                { backgroundColor: color, width: `${Math.max(SHORTEST_BAR, share) * 100}%` },
              ]}
            />
          )}
        </View>
      </View>
    </View>
  );
}

/**
 * Picked from BalancesProps, so that the props Balances passes on keep the same types in both
 * places.
 */
interface PaymentCardProps extends Pick<BalancesProps, "people" | "currency" | "meId" | "onSettle"> {
  payment: Payment;
}

function PaymentCard({ payment, people, currency, meId, onSettle }: PaymentCardProps) {
  const theme = useTheme();
  const { from, to, amountMinor } = payment;
  // Finds nobody for an id that is not among people; the face then shows "?" for a name.
  const personOf = (id: string) => people.find((person) => person.id === id);
  const nameOf = (id: string) => (id === meId ? t("You") : firstName(personOf(id)));
  // Used twice: in the line with the arrow and in the button's label.
  const [payer, payee] = [nameOf(from), nameOf(to)];
  const face = (id: string) => {
    const person = personOf(id);
    return <Avatar id={id} name={person?.displayName ?? "?"} size={30} avatarBlobId={person?.avatarBlobId} />;
  };
  // Without onSettle the card still shows the payment, but has no button.
  return (
    <Card style={styles.payment}>
      <View style={styles.faces}>
        {face(from)}
        <Icon name="arrow-forward" size={14} color={theme.textTertiary} />
        {face(to)}
      </View>
      <View style={styles.words}>
        <ThemedText type="small" secondary numberOfLines={1}>{`${payer} → ${payee}`}</ThemedText>
        <ThemedText type="subtitle" style={styles.amount}>
          {formatMoney(amountMinor, currency)}
        </ThemedText>
      </View>
      {onSettle && (
        <Button
          title={t("Paid")}
          variant="secondary"
          haptic="selection"
          accessibilityLabel={labelOf(payment, payer, payee, meId)}
          onPress={() => onSettle(payment)}
          style={[styles.paid, { backgroundColor: theme.accentSoft }]}
          labelColor={theme.accent}
        />
      )}
    </Card>
  );
}

/**
 * The button only says "Paid", which doesn't tell several cards apart by ear. One's own side gets
 * a sentence of its own, since payer or payee is "You" there and would read "Record that Ana paid
 * You".
 */
function labelOf({ from, to }: Payment, payer: string, payee: string, meId: string): string {
  if (from === meId) return t("Record that you paid {payee}", { payee });
  if (to === meId) return t("Record that {payer} paid you", { payer });
  return t("Record that {value} paid {value2}", { value: payer, value2: payee });
}

/**
 * words and amount serve both the rows and the payment cards. With its minWidth of 0, words can
 * become narrower than its text, so a long name is cut off instead of pushing the button out. The
 * track hides what overflows, which keeps the bar within the rounded ends.
 */
const styles = StyleSheet.create({
  column: { gap: 12 },
  row: {
    alignItems: "center",
    flexDirection: "row",
    gap: 12,
    paddingHorizontal: Spacing.three,
    paddingVertical: 12,
  },
  words: { flex: 1, minWidth: 0 },
  // Wraps for large letters.
  line: { alignItems: "baseline", columnGap: Spacing.two, flexDirection: "row", flexWrap: "wrap" },
  name: { flexBasis: 90, flexGrow: 1 },
  amount: { fontVariant: ["tabular-nums"] },
  track: { borderRadius: 3, height: 6, marginTop: 6, overflow: "hidden" },
  bar: { borderRadius: 3, height: 6 },
  caption: { marginLeft: Spacing.one, marginTop: Spacing.two },
  even: { alignItems: "center", paddingVertical: Spacing.four },
  party: { fontSize: 32, lineHeight: 42 },
  payment: { alignItems: "center", flexDirection: "row", gap: 12, paddingVertical: 12 },
  faces: { alignItems: "center", flexDirection: "row", gap: Spacing.one },
  paid: { minHeight: 44, paddingHorizontal: Spacing.three },
  hint: { fontFamily: Fonts.regular, marginHorizontal: Spacing.one },
});
