import { useState } from "react";
import { StyleSheet, View } from "react-native";
import type { User } from "../db/peopleQueries";
import { t } from "../foundation/i18n";
import { getEngine } from "../sync/engineInUse";
import { Icon } from "../ui/Icon";
import { BottomSheet, SheetRow } from "../ui/Sheet";
import { Spacing, useTheme } from "../ui/theme";
import { useLastGiven } from "../ui/useLastGiven";
import { PersonPicker } from "./PersonPicker";
import type { PlanItem } from "./planQueries";

interface ItemSheetsProps {
  /** Null for none. */
  item: PlanItem | null;
  people: readonly User[];
  meId: string;
  onAssign: (item: PlanItem, assigneeId: string | null) => void;
  onClose: () => void;
}

/** What can be done with an entry of the checklist beside ticking it. */
export function ItemSheets({ item, people, meId, onAssign, onClose }: ItemSheetsProps) {
  const theme = useTheme();
  const [isHandingOver, setHandingOver] = useState(false);
  const shown = useLastGiven(item);
  const hasAssignee = Boolean(shown?.assigneeId);
  const close = () => {
    setHandingOver(false);
    onClose();
  };
  const assign = (assigneeId: string | null) => {
    if (!item) return; // a second tap while it closes
    onAssign(item, assigneeId);
    close();
  };
  const remove = () => {
    if (!item) return;
    getEngine().deleteChecklistItem(item.id);
    close();
  };
  return (
    <>
      <BottomSheet visible={item !== null && !isHandingOver} onClose={close} title={shown?.text}>
        <SheetRow
          icon={<Icon name="person-add-outline" size={22} color={theme.text} />}
          label={hasAssignee ? t("Hand it to someone else") : t("Hand it to someone")}
          onPress={() => setHandingOver(true)}
        />
        {hasAssignee && (
          <SheetRow
            icon={<Icon name="person-remove-outline" size={22} color={theme.text} />}
            label={t("Nobody in particular")}
            onPress={() => assign(null)}
          />
        )}
        <SheetRow
          icon={<Icon name="trash-outline" size={22} color={theme.danger} />}
          label={t("Delete")}
          destructive
          onPress={remove}
        />
      </BottomSheet>
      <BottomSheet
        visible={item !== null && isHandingOver}
        onClose={close}
        title={t("Who takes care of it?")}
      >
        <View style={styles.people}>
          <PersonPicker people={people} value={shown?.assigneeId ?? null} onChange={assign} meId={meId} />
        </View>
      </BottomSheet>
    </>
  );
}

const styles = StyleSheet.create({
  people: { paddingHorizontal: Spacing.four, paddingVertical: Spacing.two },
});
