/*
 * Offers a chat's export with or without media and shows how far it has come. Whether `progress`
 * is set decides between the two views: the choice of the kind, or a spinner with words and a
 * cancel button. `useExport` runs the work and calls `onEnd`, which closes the sheet.
 */
import { StyleSheet } from "react-native";
import { t } from "../../foundation/i18n";
import { Button } from "../../ui/Button";
import { Icon } from "../../ui/Icon";
import { BottomSheet, SheetRow } from "../../ui/Sheet";
import { SheetStep } from "../../ui/SheetStep";
import { Spinner } from "../../ui/Spinner";
import { ThemedText } from "../../ui/Text";
import { Spacing, useTheme } from "../../ui/theme";
import { useInfoPage } from "../infoPage";
import type { ExportProgress } from "./exportChat";
import { useExport } from "./useExport";

export function ExportSheet() {
  const theme = useTheme();
  const { chat, meId, sheet, show } = useInfoPage();
  // Closing the sheet calls the same `cancel` as the button does, so an export doesn't go on
  // behind a closed sheet. That is why `onClose` doesn't call `show(null)` itself.
  const { progress, startExport, cancel } = useExport({
    ...{ conversationId: chat.id, meId },
    onEnd: () => show(null),
  });
  return (
    <BottomSheet visible={sheet?.name === "export"} title={t("Export chat")} onClose={cancel}>
      {progress ? (
        <SheetStep style={styles.progress}>
          <Spinner />
          <ThemedText secondary accessibilityLiveRegion="polite" style={styles.words}>
            {progressText(progress)}
          </ThemedText>
          <Button title={t("Cancel")} variant="secondary" onPress={cancel} />
        </SheetStep>
      ) : (
        <>
          <ThemedText type="small" secondary style={styles.note}>
            {t("The file is not encrypted: whoever gets it can read it.")}
          </ThemedText>
          <SheetRow
            icon={<Icon name="document-text-outline" size={22} color={theme.accent} />}
            label={t("Without media")}
            onPress={() => void startExport(false)}
          />
          <SheetRow
            icon={<Icon name="images-outline" size={22} color={theme.accent} />}
            label={t("Include media")}
            onPress={() => void startExport(true)}
          />
        </>
      )}
    </BottomSheet>
  );
}

/**
 * The stage tells which numbers exist: "history" has only a count, as the total isn't known yet.
 * In "media", `done` and `total` count messages with files, not files, and are told before each
 * message is handled: of 3 messages, the last words are "2 of 3".
 */
function progressText(progress: ExportProgress): string {
  if (progress.stage === "history") {
    return t("Getting the chat… {count} messages", { count: progress.messages });
  }
  return t("Adding media… {done} of {total}", { done: progress.done, total: progress.total });
}

const styles = StyleSheet.create({
  note: { paddingBottom: Spacing.two, paddingHorizontal: Spacing.four },
  progress: {
    alignItems: "center",
    gap: Spacing.three,
    paddingHorizontal: Spacing.four,
    paddingVertical: Spacing.three,
  },
  words: { textAlign: "center" },
});
