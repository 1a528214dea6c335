import { Stack } from "expo-router";
import { useMemo, useRef, useState } from "react";
import { StyleSheet, View } from "react-native";
import { useAuthStore } from "../auth/authStore";
import { db } from "../db/connection";
import { getConversation } from "../db/conversationQueries";
import { useDbQuery } from "../db/liveQuery";
import { t } from "../foundation/i18n";
import { uuidv7 } from "../model/ids";
import { haptics } from "../platform/haptics";
import { getEngine, maybeEngine } from "../sync/engineInUse";
import { confirm } from "../ui/ask";
import { Button } from "../ui/Button";
import { Segmented } from "../ui/controls/Segmented";
import { DayStrip } from "../ui/DayStrip";
import { Caption } from "../ui/FormParts";
import { Screen } from "../ui/Screen";
import { ThemedText } from "../ui/Text";
import { useTheme } from "../ui/theme";
import { useKeptForm } from "../ui/useKeptForm";
import { useLeavePage } from "../ui/useLeavePage";
import { AmountField } from "./AmountField";
import {
  type ExpenseForm,
  expenseFrom,
  formOf,
  newExpense,
  offeredDays,
  splitOf,
  splitOrder,
} from "./expenseForm";
import { PersonPicker } from "./PersonPicker";
import { paymentId, paymentsBefore } from "./paymentId";
import { type Expense, getExpense, type Plan } from "./planQueries";
import { ReceiptField } from "./ReceiptField";
import { SplitRows } from "./SplitRows";
import { usePlanPeople } from "./usePlanPeople";
import { useReceipt } from "./useReceipt";
import { WhatField } from "./WhatField";

interface ExpenseEditorProps {
  plan: Plan;
  /** Absent for a new entry. */
  expenseId: string | undefined;
}

export function ExpenseEditor({ plan, expenseId = "" }: ExpenseEditorProps) {
  const theme = useTheme();
  const leave = useLeavePage();
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  const { currency } = plan;
  // Gone when somebody deletes it meanwhile. What was typed stays, and can be saved as a new entry.
  const stored = useDbQuery((db) => getExpense(db, expenseId), [expenseId], ["plan_expenses"]);
  const [start] = useState(() => (stored ? formOf(stored, currency) : newExpense(meId)));
  const [typedFirstIn] = useState(currency); // an amount means something else in another one
  const [form, setForm, forgetForm] = useKeptForm(
    "expense",
    `${expenseId || plan.id} ${typedFirstIn}`,
    start,
    // A payment may be written down by the other person meanwhile.
    { corrects: expenseId !== "", mayKeep: ({ kind }) => expenseId !== "" || kind === "expense" },
  );
  const change = (changes: Partial<ExpenseForm>) => setForm((current) => ({ ...current, ...changes }));
  const [typedIn, setTypedIn] = useState(currency);
  // Somebody else has changed the plan's currency, and what was typed as euros must not be saved as yen.
  if (typedIn !== currency) {
    setTypedIn(currency);
    change({ amountText: "", amountTexts: {} });
  }
  const receipt = useReceipt((receiptBlobId) => change({ receiptBlobId }));
  const [newId] = useState(() => uuidv7());
  const [before] = useState(() => paymentsBefore(db, plan.id, maybeEngine()?.serverNow()));
  const isDone = useRef(false);

  const involved = useMemo(() => peopleIn(form, stored), [form, stored]);
  const people = usePlanPeople(plan.conversationId, involved, meId);
  const peopleIds = people.map(({ id }) => id);
  const order = splitOrder(stored, peopleIds);
  const split = splitOf(form, order, currency);
  const isPayment = form.kind === "transfer";
  // Removed from the group meanwhile: what is saved now would stay on this phone alone.
  const hasLeft = useDbQuery(
    (db) => getConversation(db, plan.conversationId)?.left ?? false,
    [plan.conversationId],
    ["conversations"],
  );
  const problem = hasLeft ? t("You are no longer in this conversation.") : split.problem;
  const canSave = split.canSave && !hasLeft && !receipt.isUploading;

  const save = () => {
    // The page takes a moment to close, and takes taps meanwhile.
    if (!canSave || isDone.current) return;
    const { payerId: from, recipientId: to } = form;
    const { amountMinor } = split;
    const id = isPayment && to ? paymentId(db, plan.id, { from, to, amountMinor }, before) : newId;
    const ids = { id: stored?.id ?? id, planId: plan.id };
    const seen = stored && expenseFrom(start, splitOf(start, order, currency), ids);
    const isThere = !stored && getExpense(db, id); // the other person has just written the same payment down
    if (!isThere) getEngine().saveExpense(expenseFrom(form, split, ids), seen);
    isDone.current = true; // not before: on a full phone it fails, and can be tried again
    forgetForm();
    haptics.play("success");
    leave();
  };
  const remove = async (id: string) => {
    const isSure = await confirm({
      title: t("Delete this expense?"),
      message: t("It is removed for everyone in the chat."),
      action: t("Delete"),
      destructive: true,
    });
    if (!isSure || isDone.current) return;
    getEngine().deleteExpense(id);
    isDone.current = true;
    forgetForm();
    leave();
  };

  return (
    <Screen scroll header>
      <Stack.Screen options={{ title: titleFor(isPayment, Boolean(stored)) }} />
      {!stored && (
        <Segmented
          options={[
            { id: "expense", label: t("Expense") },
            { id: "transfer", label: t("Payment") },
          ]}
          value={form.kind}
          onChange={(kind) => change({ kind })}
          style={styles.tabs}
        />
      )}
      <AmountField
        value={form.amountText}
        onChangeText={(amountText) => change({ amountText })}
        currency={currency}
        autoFocus={!stored}
      />
      {!isPayment && <WhatField form={form} onChange={change} />}

      <Caption text={isPayment ? t("FROM") : t("PAID BY")} />
      <PersonPicker
        people={people}
        value={form.payerId}
        onChange={(payerId) => change({ payerId })}
        meId={meId}
      />
      {isPayment ? (
        <>
          <Caption text={t("TO")} />
          <PersonPicker
            people={people.filter(({ id }) => id !== form.payerId)}
            value={form.recipientId}
            onChange={(recipientId) => change({ recipientId })}
            meId={meId}
          />
        </>
      ) : (
        <>
          <Caption text={t("SPLIT")} />
          <SplitRows {...{ form, split, people, currency, meId }} onChange={setForm} />
        </>
      )}

      <Caption text={t("WHEN")} />
      <DayStrip value={form.day} onChange={(day) => change({ day })} {...offeredDays(plan)} />
      {!isPayment && (
        <ReceiptField
          blobId={form.receiptBlobId}
          {...receipt}
          onRemove={() => {
            receipt.forget();
            change({ receiptBlobId: null });
          }}
        />
      )}

      <View style={styles.gap} />
      <View accessibilityLiveRegion="polite">
        {problem && (
          <ThemedText type="bodyStrong" style={[styles.problem, { color: theme.danger }]}>
            {problem}
          </ThemedText>
        )}
      </View>
      <Button
        title={stored ? t("Save") : isPayment ? t("Record payment") : t("Add expense")}
        icon="checkmark"
        size="lg"
        disabled={!canSave}
        onPress={save}
      />
      {stored && !hasLeft && (
        <Button
          title={t("Delete")}
          icon="trash-outline"
          variant="ghost"
          labelColor={theme.danger}
          onPress={() => void remove(stored.id)}
        />
      )}
    </Screen>
  );
}

function titleFor(isPayment: boolean, isStored: boolean): string {
  if (isStored) return isPayment ? t("Payment") : t("Expense");
  return isPayment ? t("New payment") : t("New expense");
}

/** Some may have left the chat since, or while it is typed; they stay in it. */
function peopleIn({ payerId, recipientId, amountTexts }: ExpenseForm, expense?: Expense): string[] {
  const named = [payerId, recipientId ?? payerId, ...Object.keys(amountTexts)];
  return expense ? [...named, expense.paidBy, ...expense.parts.map(({ userId }) => userId)] : named;
}

const styles = StyleSheet.create({
  tabs: { margin: 0 },
  gap: { flexGrow: 1 },
  problem: { textAlign: "center" },
});
