/*
 * Draws the question that a send guard holds and gives the person's answer back through
 * `held.answer`. Only "Send anyway" answers true; closing, cancelling and comparing answer false,
 * which drops the send. The guard clears `held` on either answer, and that in turn hides the
 * sheet.
 */
import { router } from "expo-router";
import { useIsFocused } from "expo-router/react-navigation";
import { StyleSheet, View } from "react-native";
import { db } from "../../db/connection";
import { t } from "../../foundation/i18n";
import { changedCodesWarning } from "../../people/changedCodes";
import { firstNameOf } from "../../people/names";
import { Button } from "../../ui/Button";
import { Icon } from "../../ui/Icon";
import { BottomSheet } from "../../ui/Sheet";
import { whenSheetsSettled } from "../../ui/sheets";
import { ThemedText } from "../../ui/Text";
import { Spacing, useTheme } from "../../ui/theme";
import { useLastGiven } from "../../ui/useLastGiven";
import type { HeldSend } from "../chatControls";

/** Asks about a send to verified contacts whose security codes have changed. */
export function SendGuardSheet({ held }: { held: HeldSend | null }) {
  const theme = useTheme();
  // The words come from `shown`, while visibility and answers go by `held`. That way the sheet
  // still has its text when `held` has become null and it is closing.
  const shown = useLastGiven(held);
  const isPageInFront = useIsFocused();
  if (!shown) return null;

  // The guard holds a send only when at least one code has changed, so `userIds[0]` exists below.
  const { userIds } = shown;
  const { title, reason } = changedCodesWarning(db, userIds);
  // The order matters: the answer closes this sheet, and the page opens only after the sheets have
  // settled. `userIds` was taken from `shown`, so it outlives the cleared `held`. Of several
  // contacts, the first is opened.
  const compare = async () => {
    held?.answer(false);
    await whenSheetsSettled();
    router.navigate({ pathname: "/security/[userId]", params: { userId: userIds[0] } });
  };
  return (
    // Not above another chat. What is held, as a GIF that came late, waits until the person is back.
    <BottomSheet visible={held !== null && isPageInFront} onClose={() => held?.answer(false)} title={title}>
      <View style={styles.body}>
        <View style={styles.lead}>
          <Icon name="warning" size={24} color={theme.warning} />
          <ThemedText style={styles.reason}>{reason}</ThemedText>
        </View>
        <ThemedText type="small" secondary>
          {t("Compare the new code before you send anything private.")}
        </ThemedText>
        <Button
          icon="shield-checkmark"
          title={t("Compare {value}'s code", { value: firstNameOf(db, userIds[0]) })}
          onPress={() => void compare()}
        />
        <Button variant="secondary" title={t("Send anyway")} onPress={() => held?.answer(true)} />
        <Button variant="ghost" title={t("Cancel")} onPress={() => held?.answer(false)} />
      </View>
    </BottomSheet>
  );
}

const styles = StyleSheet.create({
  body: { gap: Spacing.three, paddingHorizontal: Spacing.four, paddingTop: Spacing.one },
  lead: { flexDirection: "row", gap: Spacing.three },
  reason: { flex: 1 },
});
