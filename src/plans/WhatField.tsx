/*
 * Asks what an expense was for, with a free title and a strip of categories. Both report only the
 * field that they change, so the parent has to merge it into its form. The category also words the
 * title's placeholder: choosing another one changes the hint, not what was typed.
 */
import { StyleSheet } from "react-native";
import { t } from "../foundation/i18n";
import { LIMITS } from "../model/limits";
import { ChoiceStrip } from "../ui/ChoiceStrip";
import { ThemedText } from "../ui/Text";
import { TextField } from "../ui/TextField";
import { Fonts, useTheme } from "../ui/theme";
import type { ExpenseForm } from "./expenseForm";
import { categoryFor, EXPENSE_CATEGORIES } from "./planChoices";

interface WhatFieldProps {
  form: ExpenseForm;
  onChange: (changes: Partial<ExpenseForm>) => void;
}

/** What the money was spent on. */
export function WhatField({ form: { title, category }, onChange }: WhatFieldProps) {
  const theme = useTheme();
  // The strip handles bare ids, and `categoryFor` finds their label and emoji. `maxLength` is the
  // same limit to which `expenseFrom` cuts the title.
  return (
    <>
      <TextField
        label={t("What was it?")}
        icon="pricetag-outline"
        placeholder={t("{label} at…", { label: categoryFor(category).label })}
        maxLength={LIMITS.MAX_EXPENSE_TITLE_CHARS}
        value={title}
        onChangeText={(next) => onChange({ title: next })}
      />
      <ChoiceStrip
        values={EXPENSE_CATEGORIES.map(({ id }) => id)}
        value={category}
        onChange={(id) => onChange({ category: id })}
        labelOf={(id) => categoryFor(id).label}
        draw={(id, isChosen) => (
          <ThemedText style={[styles.label, isChosen && { color: theme.accent }]}>
            {`${categoryFor(id).emoji} ${categoryFor(id).label}`}
          </ThemedText>
        )}
      />
    </>
  );
}

const styles = StyleSheet.create({ label: { fontFamily: Fonts.medium, fontSize: 15 } });
