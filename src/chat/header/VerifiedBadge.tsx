/*
 * Draws a small icon beside a name: a shield for a verified person, a warning when the security
 * code has changed since. The state comes from a live query over the stored identity, so the badge
 * follows changes to it.
 */
import { View } from "react-native";
import { identityOf, verifiedChange } from "../../crypto/identity";
import type { AppDatabase } from "../../db/handle";
import { useDbQuery } from "../../db/liveQuery";
import { t } from "../../foundation/i18n";
import { Icon } from "../../ui/Icon";
import { useTheme } from "../../ui/theme";

/** After the name of somebody whose security code was compared. */
export function VerifiedBadge({ userId, size = 16 }: { userId: string; size?: number }) {
  const theme = useTheme();
  const state = useDbQuery((db) => verification(db, userId), [userId], ["identity_keys", "kv"]);
  // Neither verified nor changed: no badge at all.
  if (!state) return null;
  const isVerified = state === "verified";
  return (
    <View
      role="img"
      accessible
      accessibilityLabel={isVerified ? t("Verified") : t("Security code changed since you verified it")}
    >
      <Icon
        name={isVerified ? "shield-checkmark" : "warning"}
        size={size}
        color={isVerified ? theme.success : theme.warning}
      />
    </View>
  );
}

/**
 * A present verification wins; an earlier one that no longer holds is looked for only without it.
 */
function verification(db: AppDatabase, userId: string): "verified" | "changed" | null {
  if (identityOf(db, userId)?.verifiedAt) return "verified";
  return verifiedChange(db, userId) ? "changed" : null;
}
