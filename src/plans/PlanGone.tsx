/*
 * Fills the page with a picture, a short explanation and a way back when there is no plan to show;
 * it needs nothing about the plan, and leaves it to the caller where Back leads.
 */
import { StyleSheet } from "react-native";
import { t } from "../foundation/i18n";
import { ILLUSTRATIONS } from "../ui/art";
import { Button } from "../ui/Button";
import { EmptyState } from "../ui/EmptyState";
import { ThemedView } from "../ui/Text";

export function PlanGone({ onLeave }: { onLeave: () => void }) {
  return (
    <ThemedView style={styles.page}>
      <EmptyState
        illustration={ILLUSTRATIONS.plans}
        title={t("This plan is gone")}
        text={t("Someone deleted it, or it is still on its way to this phone.")}
        action={<Button title={t("Back")} variant="secondary" onPress={onLeave} />}
      />
    </ThemedView>
  );
}

const styles = StyleSheet.create({ page: { flex: 1, justifyContent: "center" } });
