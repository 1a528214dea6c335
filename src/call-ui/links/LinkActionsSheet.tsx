/*
 * Offers what can be done with one call link: join by voice, copy it, switch approval or delete
 * it. Each row closes the sheet, waits until sheets have settled and only then does its work. The
 * parent hears of a change or deletion once that has succeeded, and updates its list.
 */
import { setStringAsync } from "expo-clipboard";
import { joinLinkCall } from "../../calls/linkCalls";
import { deleteMyCallLink, type MyCallLink, setMyCallLinkApproval } from "../../calls/myCallLinks";
import { errorMessage } from "../../foundation/errorMessage";
import { t } from "../../foundation/i18n";
import { callLinkUrl } from "../../links/callLink";
import { confirm } from "../../ui/ask";
import { Icon, type IconName } from "../../ui/Icon";
import { BottomSheet, SheetRow } from "../../ui/Sheet";
import { whenSheetsSettled } from "../../ui/sheets";
import { useTheme } from "../../ui/theme";
import { toast } from "../../ui/toast";
import { useLastGiven } from "../../ui/useLastGiven";

interface LinkActionsSheetProps {
  /** Open while there is one. */
  link: MyCallLink | null;
  onClose: () => void;
  onChanged: (link: MyCallLink) => void;
  onDeleted: (id: string) => void;
}

export function LinkActionsSheet({ link, onClose, onChanged, onDeleted }: LinkActionsSheetProps) {
  const theme = useTheme();
  // The parent sets the link to null to close the sheet. The last one is kept so that the title
  // and rows stay filled while it slides away.
  const shown = useLastGiven(link);
  if (!shown) return null;
  const { id, name, secret, approval } = shown;

  /** What fails is said, and the link stays as it is. */
  const run = (work: () => Promise<unknown>) => () => {
    if (!link) return; // a second tap while it closes
    // Closing comes first because the work may open something of its own, such as the question
    // before deleting.
    onClose();
    whenSheetsSettled()
      .then(work)
      .catch((error) => toast(errorMessage(error), "error"));
  };
  const copy = async () => {
    await setStringAsync(callLinkUrl(secret));
    toast(t("Link copied"));
  };
  const switchApproval = async () => {
    // The link that comes back goes to the parent and also decides the wording of the toast.
    const next = await setMyCallLinkApproval(shown, !approval);
    onChanged(next);
    toast(
      next.approval
        ? t("People with the link now wait until you let them in")
        : t("Anyone with the link can join"),
    );
  };
  const remove = async () => {
    const isSure = await confirm({
      title: t("Delete this call link?"),
      message: t("It stops working for everyone who has it."),
      action: t("Delete"),
      destructive: true,
    });
    // Saying no ends the work quietly, with the link untouched and no toast.
    if (!isSure) return;
    await deleteMyCallLink(id);
    // Reached only if the deletion did not throw, so a failed one leaves the row in the list.
    onDeleted(id);
  };
  const icon = (glyph: IconName) => <Icon name={glyph} size={22} color={theme.textSecondary} />;
  return (
    <BottomSheet visible={link !== null} onClose={onClose} title={name ?? t("Call link")}>
      <SheetRow
        icon={icon("call-outline")}
        label={t("Join with voice")}
        onPress={run(() => joinLinkCall(secret, "voice", name))}
      />
      <SheetRow icon={icon("copy-outline")} label={t("Copy link")} onPress={run(copy)} />
      <SheetRow
        icon={icon(approval ? "lock-open-outline" : "lock-closed-outline")}
        label={approval ? t("Let anyone with the link join") : t("Approve each new person")}
        onPress={run(switchApproval)}
      />
      <SheetRow
        icon={<Icon name="trash-outline" size={22} color={theme.danger} />}
        label={t("Delete link")}
        destructive
        onPress={run(remove)}
      />
    </BottomSheet>
  );
}
