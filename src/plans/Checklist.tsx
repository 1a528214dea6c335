import { useState } from "react";
import { StyleSheet, TextInput, View } from "react-native";
import type { User } from "../db/peopleQueries";
import { t } from "../foundation/i18n";
import { uuidv7 } from "../model/ids";
import { LIMITS } from "../model/limits";
import { RowsEntry } from "../platform/RowKeys";
import { getEngine } from "../sync/engineInUse";
import { Icon } from "../ui/Icon";
import { PressableScale } from "../ui/PressableScale";
import { ThemedText } from "../ui/Text";
import { Fonts, Radius, Spacing, useTheme } from "../ui/theme";
import { useKeptForm } from "../ui/useKeptForm";
import { ChecklistRow } from "./ChecklistRow";
import { ItemSheets } from "./ItemSheets";
import type { PlanItem } from "./planQueries";

interface ChecklistProps {
  planId: string;
  /** By their positions. */
  items: readonly PlanItem[];
  people: readonly User[];
  meId: string;
  mayChange: boolean;
}

/** What is to do or to bring. */
export function Checklist({ planId, items, people, meId, mayChange }: ChecklistProps) {
  const [chosenId, setChosenId] = useState<string | null>(null);
  const open = items.filter(({ doneAt }) => doneAt === null);
  const done = items.filter(({ doneAt }) => doneAt !== null);
  const row = (item: PlanItem) => (
    <ChecklistRow
      key={item.id}
      {...{ item, people, meId }}
      onToggle={mayChange ? () => saveItem(item, { done: item.doneAt === null }) : undefined}
      onChoose={mayChange ? () => setChosenId(item.id) : undefined}
    />
  );
  return (
    <View style={styles.column}>
      {mayChange && <NewItem planId={planId} items={items} />}
      {items.length > 0 && <RowsEntry />}
      {open.map(row)}
      {done.length > 0 && (
        <ThemedText key="done" type="caption" secondary accessibilityRole="header" style={styles.caption}>
          {t("DONE · {length}", { length: done.length })}
        </ThemedText>
      )}
      {done.map(row)}
      <ItemSheets
        // As it is now: somebody may have ticked it meanwhile.
        item={items.find(({ id }) => id === chosenId) ?? null}
        {...{ people, meId }}
        onAssign={(item, assigneeId) => saveItem(item, { assigneeId })}
        onClose={() => setChosenId(null)}
      />
    </View>
  );
}

function saveItem(
  { id, planId, text, assigneeId, position, doneAt }: PlanItem,
  change: { done?: boolean; assigneeId?: string | null },
) {
  const seen = { id, planId, text, assigneeId, position, done: doneAt !== null };
  getEngine().saveChecklistItem({ ...seen, ...change }, seen);
}

function NewItem({ planId, items }: Pick<ChecklistProps, "planId" | "items">) {
  const theme = useTheme();
  const [text, setText] = useKeptForm("checklist", planId, "");
  const add = () => {
    const trimmed = text.trim().slice(0, LIMITS.MAX_CHECKLIST_TEXT_CHARS).trimEnd();
    if (!trimmed) return;
    const position = Math.max(0, ...items.map((item) => item.position)) + 1;
    getEngine().saveChecklistItem({
      ...{ id: uuidv7(), planId, text: trimmed, assigneeId: null, position, done: false },
    });
    setText("");
  };
  return (
    <View style={[styles.field, { backgroundColor: theme.surface, borderColor: theme.border }]}>
      <Icon name="add-circle" size={24} color={theme.accent} />
      <TextInput
        accessibilityLabel={t("Add to the list")}
        placeholder={t("Add to the list: tickets, sunscreen…")}
        placeholderTextColor={theme.textTertiary}
        maxLength={LIMITS.MAX_CHECKLIST_TEXT_CHARS}
        value={text}
        onChangeText={setText}
        returnKeyType="done"
        submitBehavior="submit"
        blurOnSubmit={false}
        onSubmitEditing={add}
        style={[styles.input, { color: theme.text }]}
      />
      {text.trim() !== "" && (
        <PressableScale accessibilityRole="button" hitSlop={10} onPress={add} style={styles.add}>
          <ThemedText type="link">{t("Add")}</ThemedText>
        </PressableScale>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  column: { gap: Spacing.two },
  field: {
    alignItems: "center",
    borderRadius: Radius.lg,
    borderWidth: StyleSheet.hairlineWidth,
    flexDirection: "row",
    gap: 10,
    marginBottom: Spacing.one,
    minHeight: 52,
    paddingHorizontal: 14,
  },
  input: { flex: 1, fontFamily: Fonts.regular, fontSize: 16, minWidth: 0, paddingVertical: 12 },
  add: { justifyContent: "center", minHeight: 32 },
  caption: { marginLeft: Spacing.one, marginTop: Spacing.two },
});
