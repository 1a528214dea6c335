/*
 * Draws the editor for dividing an expense: a switch between three ways of splitting, a card with
 * a line for each person, and a note with the equal share. It keeps no state of its own: a tap or
 * a keystroke builds a new form and hands it to `onChange`, and the parts it shows come back
 * through `split`. Each line gets the whole props plus its person and passes them on to the typed
 * field, the stepper or the computed part, as the mode requires.
 */
import { Fragment } from "react";
import { StyleSheet, TextInput, View } from "react-native";
import type { User } from "../db/peopleQueries";
import { t } from "../foundation/i18n";
import { Avatar } from "../ui/Avatar";
import { Card } from "../ui/controls/Card";
import { Divider } from "../ui/controls/Divider";
import { Segmented } from "../ui/controls/Segmented";
import { Icon } from "../ui/Icon";
import { IconButton } from "../ui/IconButton";
import { PressableScale } from "../ui/PressableScale";
import { ThemedText } from "../ui/Text";
import { Fonts, Radius, Spacing, useTheme } from "../ui/theme";
import { currencySymbol, formatMoney } from "./amounts";
import { type ExpenseForm, type ExpenseSplit, isIncluded, withShares, withToggled } from "./expenseForm";

interface SplitRowsProps {
  form: ExpenseForm;
  /**
   * Must be worked out from this same `form`, or the parts and the note would lag behind what is
   * ticked or typed.
   */
  split: ExpenseSplit;
  /**
   * Their ids also stand in for a null `includedIds` at the first toggle, so somebody missing here
   * would drop out of the split then.
   */
  people: readonly User[];
  currency: string;
  meId: string;
  /**
   * Takes the whole next form, not just the changed fields.
   */
  onChange: (form: ExpenseForm) => void;
}

/** Who bears how much of an expense. */
export function SplitRows(props: SplitRowsProps) {
  const { form, split, people, currency, onChange } = props;
  const { amountMinor, parts, problem } = split;
  // `problem` is also null while the amount is 0, so the other checks are needed too, and
  // `parts.length` is a divisor below. For 10.00 euros among three, 1000 / 3 is rounded down to
  // 333 and the note says €3.33, while the odd cent goes to the first part, 334.
  const isEach = form.splitMode === "equal" && amountMinor > 0 && parts.length > 0 && !problem;
  return (
    <>
      <Segmented
        options={[
          { id: "equal", label: t("Equally") },
          { id: "amounts", label: t("Amounts") },
          { id: "shares", label: t("Shares") },
        ]}
        value={form.splitMode}
        onChange={(splitMode) => onChange({ ...form, splitMode })}
        style={styles.tabs}
      />
      <Card padded={false}>
        {people.map((person, place) => (
          <Fragment key={person.id}>
            {place > 0 && <Divider inset={Spacing.three} />}
            <PersonLine {...props} person={person} />
          </Fragment>
        ))}
      </Card>
      {isEach && (
        <ThemedText type="small" secondary style={styles.note}>
          {t("{value} each", { value: formatMoney(Math.floor(amountMinor / parts.length), currency) })}
        </ThemedText>
      )}
    </>
  );
}

function PersonLine(props: SplitRowsProps & { person: User }) {
  const { form, people, meId, onChange, person } = props;
  const { id, displayName, avatarBlobId } = person;
  const theme = useTheme();
  // Typed amounts ignore `includedIds`: whoever has a readable amount takes part. So this mode
  // shows no circle and dims nobody.
  const isTyped = form.splitMode === "amounts";
  const isIn = isIncluded(form, id);
  // Only the visible name and the checkbox label change to "You"; the avatar still gets the real
  // name.
  const name = id === meId ? t("You") : displayName;
  // Shared by both layouts below: in a plain view beside the text field, or inside the checkbox.
  const who = (
    <>
      {!isTyped && (
        <Icon
          name={isIn ? "checkmark-circle" : "ellipse-outline"}
          size={24}
          color={isIn ? theme.accent : theme.textTertiary}
        />
      )}
      <Avatar id={id} name={displayName} size={30} avatarBlobId={avatarBlobId} />
      <ThemedText numberOfLines={1} style={[styles.name, !isTyped && !isIn && styles.out]}>
        {name}
      </ThemedText>
    </>
  );
  if (isTyped) {
    return (
      <View style={styles.row}>
        <View style={styles.who}>{who}</View>
        <TypedAmount {...props} />
      </View>
    );
  }
  // Only the name area is the checkbox. The stepper stands beside it, so that changing a count
  // doesn't also toggle the person. It shows only for somebody ticked, but unticking leaves the
  // count in `form.shares`, and it is back when the person is ticked again.
  return (
    <View style={styles.row}>
      <PressableScale
        accessibilityRole="checkbox"
        accessibilityState={{ checked: isIn }}
        aria-checked={isIn}
        accessibilityLabel={name}
        haptic="selection"
        scaleTo={1}
        onPress={() =>
          onChange(
            withToggled(
              form,
              id,
              people.map((one) => one.id),
            ),
          )
        }
        style={styles.who}
      >
        {who}
      </PressableScale>
      {form.splitMode === "shares" && isIn && <Stepper {...props} />}
      <Part {...props} />
    </View>
  );
}

/**
 * Keeps the raw text for each person and leaves the reading to `parseMoney`: "12." stays in the
 * field as typed while it already counts as 1200 cents. A cleared field stores an empty text,
 * which gives that person no part.
 */
function TypedAmount({ form, currency, person, onChange }: SplitRowsProps & { person: User }) {
  const theme = useTheme();
  const { id, displayName } = person;
  return (
    <View style={[styles.typed, { backgroundColor: theme.background, borderColor: theme.border }]}>
      <ThemedText aria-hidden secondary>
        {currencySymbol(currency)}
      </ThemedText>
      <TextInput
        accessibilityLabel={t("Amount for {displayName}", { displayName })}
        placeholder="0"
        placeholderTextColor={theme.textTertiary}
        keyboardType="decimal-pad"
        inputMode="decimal"
        value={form.amountTexts[id] ?? ""}
        onChangeText={(text) => onChange({ ...form, amountTexts: { ...form.amountTexts, [id]: text } })}
        style={[styles.input, { color: theme.text }]}
      />
    </View>
  );
}

/**
 * A missing count means 1, here as in `withShares` and in the split itself; the three must agree.
 * The buttons stay enabled at the ends, where `withShares` holds the value: less than 1 stays 1,
 * and more than 20 becomes 20. Leaving somebody out is done with the checkbox.
 */
function Stepper({ form, person: { id }, onChange }: SplitRowsProps & { person: User }) {
  const theme = useTheme();
  const button = { size: 30, iconSize: 16, variant: "plain", haptic: "selection" } as const;
  return (
    <View style={[styles.stepper, { backgroundColor: theme.surfaceRaised }]}>
      <IconButton
        {...button}
        icon="remove"
        accessibilityLabel={t("One share less")}
        onPress={() => onChange(withShares(form, id, -1))}
      />
      <ThemedText type="bodyStrong" accessibilityLiveRegion="polite" style={styles.count}>
        {form.shares[id] ?? 1}
      </ThemedText>
      <IconButton
        {...button}
        icon="add"
        accessibilityLabel={t("One share more")}
        onPress={() => onChange(withShares(form, id, 1))}
      />
    </View>
  );
}

function Part({ split: { amountMinor, parts }, currency, person }: SplitRowsProps & { person: User }) {
  // Somebody left out has no part, which gives a dash in the secondary colour. The dash also shows
  // while the total is 0, even if there is a part.
  const part = parts.find(({ userId }) => userId === person.id);
  return (
    <ThemedText secondary={!part} style={styles.part}>
      {part && amountMinor > 0 ? formatMoney(part.amountMinor, currency) : "—"}
    </ThemedText>
  );
}

/**
 * The name area asks for 130 and grows, so the stepper and the part wrap onto a line below when
 * they don't fit, still aligned to the right. `minWidth: 0` lets the input shrink inside its box,
 * and tabular digits keep amounts in line from row to row.
 */
const styles = StyleSheet.create({
  tabs: { margin: 0 },
  row: {
    alignItems: "center",
    columnGap: 10,
    flexDirection: "row",
    flexWrap: "wrap", // for large letters
    justifyContent: "flex-end",
    minHeight: 54,
    paddingRight: Spacing.three,
  },
  who: {
    alignItems: "center",
    flexBasis: 130,
    flexDirection: "row",
    flexGrow: 1,
    gap: 10,
    minHeight: 54,
    outlineOffset: -2,
    paddingLeft: Spacing.three,
  },
  name: { flexShrink: 1 },
  out: { opacity: 0.5 },
  part: { fontFamily: Fonts.medium, fontVariant: ["tabular-nums"], textAlign: "right" },
  typed: {
    alignItems: "center",
    borderRadius: Radius.sm,
    borderWidth: 1,
    flexDirection: "row",
    gap: Spacing.one,
    paddingHorizontal: 10,
    width: 128,
  },
  input: {
    flex: 1,
    fontFamily: Fonts.medium,
    fontSize: 16,
    fontVariant: ["tabular-nums"],
    minWidth: 0,
    paddingVertical: 8,
    textAlign: "right",
  },
  stepper: { alignItems: "center", borderRadius: Radius.pill, flexDirection: "row" },
  count: { fontVariant: ["tabular-nums"], minWidth: 22, textAlign: "center" },
  note: { marginLeft: Spacing.one, marginTop: -Spacing.two },
});
