import { StyleSheet } from "react-native";
import { api } from "../foundation/endpoints";
import { errorMessage } from "../foundation/errorMessage";
import { msg, t } from "../foundation/i18n";
import type { ReportReason } from "../model/enumerations";
import { LIMITS } from "../model/limits";
import { tell } from "../ui/ask";
import { Icon, type IconName } from "../ui/Icon";
import { BottomSheet, SheetRow } from "../ui/Sheet";
import { ThemedText } from "../ui/Text";
import { Spacing, useTheme } from "../ui/theme";
import { toast } from "../ui/toast";
import { useLastGiven } from "../ui/useLastGiven";
import { confirmBlock } from "./blocking";
import type { ReportTarget } from "./reportTarget";

const REASONS: readonly { reason: ReportReason; label: string; icon: IconName }[] = [
  { reason: "harassment", label: msg("Harassment or bullying"), icon: "hand-left-outline" },
  { reason: "inappropriate", label: msg("Inappropriate content"), icon: "alert-circle-outline" },
  { reason: "spam", label: msg("Spam"), icon: "mail-unread-outline" },
  { reason: "other", label: msg("Something else"), icon: "ellipsis-horizontal-circle-outline" },
];

/** Open while there is a target. */
export function ReportSheet({ target, onClose }: { target: ReportTarget | null; onClose: () => void }) {
  const theme = useTheme();
  const shown = useLastGiven(target);
  return (
    <BottomSheet visible={target !== null} onClose={onClose} title={shown ? titleFor(shown) : undefined}>
      <ThemedText type="small" secondary style={styles.hint}>
        {shown?.message
          ? t("The admins of this server get the message and who sent it.")
          : t("The admins of this server get your report.")}
      </ThemedText>
      {REASONS.map(({ reason, label, icon }) => (
        <SheetRow
          key={reason}
          icon={<Icon name={icon} size={22} color={theme.accent} />}
          label={t(label)}
          onPress={() => {
            onClose();
            if (target) void report(target, reason);
          }}
        />
      ))}
    </BottomSheet>
  );
}

function titleFor({ user, message }: ReportTarget) {
  return message ? t("Report message") : t("Report {value}", { value: user.displayName });
}

async function report({ user, message }: ReportTarget, reason: ReportReason) {
  try {
    await api.reports.create({
      userId: user.id,
      reason,
      ...(message && {
        messageId: message.id,
        conversationId: message.conversationId,
        excerpt: message.excerpt.slice(0, LIMITS.MAX_REPORT_EXCERPT_CHARS),
      }),
    });
  } catch (error) {
    await tell(t("Could not send the report"), errorMessage(error));
    return;
  }
  toast(t("Report sent to the server admins"), "success");
  if (!user.blocked) await confirmBlock(user);
}

const styles = StyleSheet.create({
  hint: { paddingBottom: Spacing.two, paddingHorizontal: Spacing.four },
});
