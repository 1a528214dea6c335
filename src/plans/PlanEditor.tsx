/*
 * Edits a plan or makes a new one, depending on whether `plan` is given. The fields write into one
 * kept form, which is turned into a plan by `planFrom` both to decide if saving is possible and to
 * save. Live queries follow what others change meanwhile: expenses that fix the currency, rights
 * to delete, and being removed from the chat. Saving and deleting share `isDone`, so only one of
 * them goes through, and only once.
 */
import { router, Stack, useNavigation } from "expo-router";
import { useRef, useState } from "react";
import { StyleSheet, View } from "react-native";
import { useAuthStore } from "../auth/authStore";
import { chatRights } from "../db/chatRights";
import { db } from "../db/connection";
import { getConversation } from "../db/conversationQueries";
import type { AppDatabase } from "../db/handle";
import { useDbQuery } from "../db/liveQuery";
import { t } from "../foundation/i18n";
import { addDays, isoDay } from "../foundation/rules/days";
import { uuidv7 } from "../model/ids";
import { LIMITS } from "../model/limits";
import { getEngine } from "../sync/engineInUse";
import { confirm } from "../ui/ask";
import { Button } from "../ui/Button";
import { Card } from "../ui/controls/Card";
import { Toggle } from "../ui/controls/Toggle";
import { DayStrip } from "../ui/DayStrip";
import { Caption } from "../ui/FormParts";
import { Screen } from "../ui/Screen";
import { ThemedText } from "../ui/Text";
import { TextField } from "../ui/TextField";
import { Radius, Spacing, useTheme } from "../ui/theme";
import { useKeptForm } from "../ui/useKeptForm";
import { useLeavePage } from "../ui/useLeavePage";
import { CoverStrip, CurrencyStrip, EmojiStrip } from "./PlanChoiceStrips";
import { PlanCover } from "./PlanCover";
import { type PlanForm, planForm, planFrom, withStart } from "./planForm";
import { getPlan, hasExpenses, type Plan } from "./planQueries";
import { planDates } from "./planTime";
import { titleWithEmoji } from "./planWords";

/**
 * The start strip begins 60 days before today and its 500 days reach roughly 440 days ahead. The
 * end strip begins at the chosen start, so an end before the start isn't on offer.
 */
const DAYS_BACK = 60;
const START_DAYS = 500;
const LONGEST_PLAN_DAYS = 60;

interface PlanEditorProps {
  /** Absent for a new one, and as soon as somebody deletes it. */
  plan: Plan | undefined;
  conversationId: string;
}

export function PlanEditor({ plan, conversationId }: PlanEditorProps) {
  const theme = useTheme();
  const navigation = useNavigation();
  const leave = useLeavePage();
  const meId = useAuthStore(({ me }) => me?.id ?? "");
  // Worked out on the first render only, so it stays what the editing began from, even when `plan`
  // changes underneath. `save` relies on that.
  const [start] = useState(() => planForm(plan));
  // The plan as it was when the page opened. `plan` can become undefined during editing, and the
  // kept form must not change its key from the plan's id to the conversation's when that happens.
  const [corrected] = useState(plan);
  const [form, setForm, forgetForm] = useKeptForm("plan", corrected?.id ?? conversationId, start, {
    corrects: corrected !== undefined,
  });
  // Made once per page, so a save that failed and is tried again uses the same id. It also serves
  // when the plan being edited has been deleted meanwhile, as `save` then finds no `plan`.
  const [newId] = useState(() => uuidv7());
  // A ref and not state, because a second tap can arrive before the next render and has to see the
  // new value at once.
  const isDone = useRef(false);
  // Merges into the latest form and not the one of this render, so two changes in quick succession
  // both survive.
  const change = (changes: Partial<PlanForm>) => setForm((current) => ({ ...current, ...changes }));

  const planId = plan?.id ?? "";
  const isCurrencyFixed = useDbQuery((from) => hasExpenses(from, planId), [planId], ["plan_expenses"]);
  // Once there are expenses the strip shows the plan's own currency, whatever was picked in the
  // form before.
  const currency = plan && isCurrencyFixed ? plan.currency : form.currency;
  // False for a new plan. Rights can change while the page is open, so the query runs again when
  // the conversation or its members do.
  const mayDelete = useDbQuery(
    (from) => plan !== undefined && isAllowedToDelete(from, plan, meId),
    [plan, meId],
    ["conversations", "conversation_members"],
  );
  // Removed from the group meanwhile: what is saved now would stay on this phone alone.
  const hasLeft = useDbQuery(
    (from) => getConversation(from, conversationId)?.left ?? false,
    [conversationId],
    ["conversations"],
  );
  const today = isoDay();
  // Only whether `planFrom` gives null counts here; the result is dropped, and `save` builds its
  // own with the id that applies.
  const canSave = !hasLeft && planFrom(form, { id: newId, conversationId }) !== null;

  // Checks everything again when tapped, then stores, then forgets the kept form, so a failed save
  // loses nothing that was typed. The currency is read from the database at that moment: with
  // "EUR" in the form and an expense just in on a "USD" plan, "USD" is saved. An edited plan
  // returns to where the user came from, while a new one puts its own page in place of the editor.
  const save = () => {
    const id = plan?.id ?? newId;
    const input = planFrom(form, { id, conversationId });
    // The page takes a moment to close, and takes taps meanwhile.
    if (!input || hasLeft || isDone.current) return;
    // The amounts that are there already were meant in it, also one that came a moment ago.
    const stored = hasExpenses(db, id) ? getPlan(db, id) : undefined;
    // The values the editing began from, in the same shape as `input`, so `savePlan` gets before
    // and after side by side. A new plan has no before.
    const seen = plan && planFrom(start, { id, conversationId });
    getEngine().savePlan({ ...input, currency: stored?.currency ?? input.currency }, seen ?? undefined);
    isDone.current = true; // not before: on a full phone it fails, and can be tried again
    forgetForm();
    if (plan) leave();
    else router.replace({ pathname: "/plan/[planId]", params: { planId: id } });
  };
  // Takes the plan as an argument, so the id and title stay the ones asked about even if `plan`
  // changes while the question is open.
  const remove = async ({ id, title }: Plan) => {
    const isSure = await confirm({
      title: t("Delete {title}?", { title }),
      message: t("Its expenses and checklist go too, for everyone in the chat."),
      action: t("Delete"),
      destructive: true,
    });
    // `isDone` is looked at after the answer, not before the question, since a save may have gone
    // through in between.
    if (!isSure || isDone.current) return;
    isDone.current = true;
    forgetForm();
    const { routes = [] } = navigation.getState() ?? {};
    // Without the list below, it takes the place of the plan's own page, which would have nothing to show.
    if (!routes.some(({ name }) => name === "chat/[id]/plans")) router.back();
    router.dismissTo({ pathname: "/chat/[id]/plans", params: { id: conversationId } });
    // Comes last, after the navigation has been asked for, so the pages that show this plan are
    // being left before it disappears from the database.
    getEngine().deletePlan(id);
  };

  // The preview is drawn from the form, so it follows each change before anything is saved. A
  // title of nothing but spaces shows as "Your plan".
  return (
    <Screen scroll header>
      <Stack.Screen options={{ title: plan ? t("Edit plan") : t("New plan") }} />
      <PlanCover cover={form.cover} style={styles.preview}>
        <ThemedText type="title" numberOfLines={1} style={styles.white}>
          {titleWithEmoji({ emoji: form.emoji, title: form.title.trim() || t("Your plan") })}
        </ThemedText>
        <ThemedText numberOfLines={1} style={styles.white}>
          {form.hasDates ? planDates(form, today) : t("No dates yet")}
        </ThemedText>
      </PlanCover>
      <CoverStrip value={form.cover} onChange={(cover) => change({ cover })} />
      <TextField
        label={t("What's the plan?")}
        icon="sparkles-outline"
        placeholder={t("Lisbon weekend")}
        maxLength={LIMITS.MAX_PLAN_TITLE_CHARS}
        returnKeyType="done"
        autoFocus={!corrected}
        value={form.title}
        onChangeText={(title) => change({ title })}
      />
      <EmojiStrip value={form.emoji} onChange={(emoji) => change({ emoji })} />
      <Card style={styles.dates}>
        <View style={styles.words}>
          <ThemedText type="bodyStrong">{t("Dates")}</ThemedText>
          <ThemedText type="small" secondary>
            {t("The chat counts down to it and shows it while it is on.")}
          </ThemedText>
        </View>
        <Toggle
          accessibilityLabel={t("Set dates")}
          value={form.hasDates}
          onValueChange={(hasDates) => change({ hasDates })}
        />
      </Card>
      {form.hasDates && (
        <>
          <Caption text={t("FROM")} />
          <DayStrip
            value={form.startsOn}
            onChange={(day) => setForm((current) => withStart(current, day))}
            from={addDays(today, -DAYS_BACK)}
            days={START_DAYS}
          />
          <Caption text={t("TO")} />
          <DayStrip
            value={form.endsOn}
            onChange={(endsOn) => change({ endsOn })}
            from={form.startsOn}
            days={LONGEST_PLAN_DAYS}
          />
        </>
      )}
      <Caption text={t("CURRENCY ") + (isCurrencyFixed ? t("· FIXED ONCE MONEY IS SPENT") : "")} />
      <CurrencyStrip
        value={currency}
        isFixed={isCurrencyFixed}
        onChange={(next) => change({ currency: next })}
      />
      <View style={styles.gap} />
      {hasLeft && (
        <ThemedText type="bodyStrong" style={[styles.problem, { color: theme.danger }]}>
          {t("You are no longer in this conversation.")}
        </ThemedText>
      )}
      <Button
        title={plan ? t("Save") : t("Create plan")}
        icon={plan ? "checkmark" : "sparkles"}
        size="lg"
        disabled={!canSave}
        onPress={save}
      />
      {plan && mayDelete && (
        <Button
          title={t("Delete plan")}
          icon="trash-outline"
          variant="ghost"
          labelColor={theme.danger}
          onPress={() => void remove(plan)}
        />
      )}
    </Screen>
  );
}

/**
 * Whoever made the plan may delete it, and in a direct chat so may the other person. Elsewhere it
 * takes an admin, and those rights are read only when the first two checks fail.
 */
function isAllowedToDelete(from: AppDatabase, { createdBy, conversationId }: Plan, meId: string): boolean {
  if (createdBy === meId || getConversation(from, conversationId)?.kind === "direct") return true;
  return chatRights(from, conversationId, meId).admin;
}

const styles = StyleSheet.create({
  preview: {
    aspectRatio: 16 / 9,
    borderRadius: Radius.lg,
    justifyContent: "flex-end",
    padding: Spacing.three,
  },
  white: { color: "#FFFFFF" },
  dates: { alignItems: "center", flexDirection: "row", gap: Spacing.three },
  words: { flex: 1, gap: Spacing.half },
  gap: { flexGrow: 1 },
  problem: { textAlign: "center" },
});
