import type { MyCallLink } from "../../calls/myCallLinks";
import { callLinkUrl } from "../../links/callLink";
import { shareText } from "../../ui/shareText";

/** As the address that opens in any browser. */
export function shareLink({ secret }: Pick<MyCallLink, "secret">): Promise<boolean> {
  return shareText(callLinkUrl(secret));
}
