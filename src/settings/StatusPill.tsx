/*
 * Shows the user's status as a small pill that opens the sheet for changing it. The stored status
 * is turned into one line of text, or null, on each render with the current time, so expiry can be
 * judged without a change to the store. Null switches the pill to its invitation look with an
 * icon.
 */
import { useState } from "react";
import { StyleSheet } from "react-native";
import { useAuthStore } from "../auth/authStore";
import { t } from "../foundation/i18n";
import type { UserStatus } from "../model/account";
import { statusLine } from "../people/status";
import { Icon } from "../ui/Icon";
import { PressableScale } from "../ui/PressableScale";
import { ThemedText } from "../ui/Text";
import { Radius, Spacing, useTheme } from "../ui/theme";
import { useNow } from "../ui/useNow";
import { StatusSheet } from "./StatusSheet";

/** The user's own status, and the way to change it. */
export function StatusPill() {
  const theme = useTheme();
  const [isOpen, setOpen] = useState(false);
  const status = ownStatusLine(
    useAuthStore(({ me }) => me?.status),
    useNow(),
  );
  return (
    <>
      <PressableScale
        accessibilityRole="button"
        accessibilityLabel={status ? t("Status: {status}. Change", { status }) : t("Set a status")}
        haptic="selection"
        hitSlop={6}
        onPress={() => setOpen(true)}
        style={[
          styles.pill,
          status
            ? { backgroundColor: theme.accentSoft, borderColor: theme.accent }
            : { backgroundColor: theme.surfaceRaised, borderColor: theme.border },
        ]}
      >
        {!status && <Icon name="happy-outline" size={16} color={theme.accent} />}
        <ThemedText type="small" numberOfLines={1} style={[styles.text, !status && { color: theme.accent }]}>
          {status ?? t("Set a status")}
        </ThemedText>
      </PressableScale>
      <StatusSheet visible={isOpen} onClose={() => setOpen(false)} />
    </>
  );
}

/**
 * `statusLine` expects other field names and a numeric end, so the status is reshaped first.
 * "1970-01-01T00:01:00Z" becomes 60000, in milliseconds; without an expiry the end stays null.
 */
function ownStatusLine(status: UserStatus | null | undefined, now: number): string | null {
  if (!status) return null;
  const { emoji, text, expiresAt } = status;
  const endsAt = expiresAt ? Date.parse(expiresAt) : null;
  return statusLine({ statusEmoji: emoji, statusText: text, statusExpiresAt: endsAt }, now);
}

/**
 * A long status is cut to one line: the pill stops at 90% of the width and the text may shrink
 * inside it. The minimum height of 34 and the `hitSlop` of 6 on each side give a touch height of
 * at least 46.
 */
const styles = StyleSheet.create({
  pill: {
    alignItems: "center",
    borderRadius: Radius.pill,
    borderWidth: 1,
    flexDirection: "row",
    gap: Spacing.one + 2,
    maxWidth: "90%",
    minHeight: 34,
    paddingHorizontal: Spacing.three,
    paddingVertical: Spacing.one,
  },
  text: { flexShrink: 1 },
});
