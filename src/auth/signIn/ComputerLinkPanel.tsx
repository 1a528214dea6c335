/*
 * Lets someone at a computer sign in by phone, with numbered steps, a code to scan and a line of
 * status below. useComputerLink supplies one state, and its phase decides both what stands in the
 * code's place and what statusText says. The code is drawn in the showing phase alone; in the
 * others, failure included, a spinner takes its place.
 */
import { StyleSheet, View } from "react-native";
import { t } from "../../foundation/i18n";
import { QR_MARGIN, QR_SIZE, SecurityQr } from "../../ui/SecurityQr";
import { Spinner } from "../../ui/Spinner";
import { ThemedText } from "../../ui/Text";
import { Spacing } from "../../ui/theme";
import { type ComputerLinkState, useComputerLink } from "./computerLink";

/** On the dark welcome page of a computer: a phone that is signed in scans the code, and the computer is in too. */
export default function ComputerLinkPanel() {
  const link = useComputerLink();
  // The order here is the order on screen, since each badge shows index + 1. The text is also the
  // row's React key, so no two steps may read the same in any language.
  const steps = [
    t("Open Tolvex on your phone"),
    t("In Settings, open Your devices and tap Link a computer"),
    t("Point your phone at this code"),
  ];
  return (
    <View style={styles.panel}>
      <ThemedText type="heading" accessibilityRole="header" style={[styles.light, styles.centered]}>
        {t("Use Tolvex on this computer")}
      </ThemedText>
      <View style={styles.steps}>
        {steps.map((step, index) => (
          <View key={step} style={styles.step}>
            <View style={styles.badge}>
              <ThemedText type="caption" style={styles.light}>
                {index + 1}
              </ThemedText>
            </View>
            <ThemedText style={[styles.light, styles.stepText]}>{step}</ThemedText>
          </View>
        ))}
      </View>
      {link.phase === "showing" ? (
        <SecurityQr value={link.code} label={t("Code for your phone to scan")} />
      ) : (
        <View style={styles.waiting}>
          <Spinner color="#FFFFFF" />
        </View>
      )}
      <ThemedText type="small" accessibilityLiveRegion="polite" style={[styles.faint, styles.centered]}>
        {statusText(link)}
      </ThemedText>
    </View>
  );
}

/**
 * Whatever is neither linking nor failed falls through to the advice about the code, so that
 * advice is already there while the first code is awaited. A failed link shows its own message
 * word for word.
 */
function statusText(link: ComputerLinkState): string {
  if (link.phase === "linking") return t("Linked. Unlocking your chats…");
  if (link.phase === "failed") return link.message;
  return t("The code changes every few minutes. Only scan it with your own phone.");
}

/**
 * The badge's radius of 13 is half its side of 26, which makes it a circle.
 */
const styles = StyleSheet.create({
  panel: { alignSelf: "center", gap: Spacing.four, maxWidth: 440, width: "100%" },
  light: { color: "#FFFFFF" },
  faint: { color: "rgba(255,255,255,0.72)" },
  centered: { textAlign: "center" },
  steps: { gap: Spacing.two },
  step: { alignItems: "center", flexDirection: "row", gap: Spacing.three },
  stepText: { flex: 1 },
  badge: {
    alignItems: "center",
    backgroundColor: "rgba(255,255,255,0.14)",
    borderRadius: 13,
    height: 26,
    justifyContent: "center",
    width: 26,
  },
  // As large as the code, so that the panel stays where it is.
  waiting: {
    alignSelf: "center",
    height: QR_SIZE + 2 * QR_MARGIN,
    justifyContent: "center",
    width: QR_SIZE + 2 * QR_MARGIN,
  },
});
