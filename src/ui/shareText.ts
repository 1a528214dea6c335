import { t } from "../foundation/i18n";
import { sharing } from "../platform/sharing";
import { toast } from "./toast";

/**
 * Hands a text to the system's share sheet. Ends when the sheet is gone, whatever was done there. True where there is
 * none: the text was copied instead.
 */
export async function shareText(message: string): Promise<boolean> {
  const { isCopied } = await sharing.text(message);
  if (isCopied) toast(t("Copied"), "success");
  return isCopied;
}
