import { StyleSheet, View } from "react-native";
import Animated, { FadeIn } from "react-native-reanimated";
import { securityQr } from "../crypto/securityCodes";
import { t } from "../foundation/i18n";
import { Card } from "../ui/controls/Card";
import { QR_MARGIN, QR_SIZE, SecurityQr } from "../ui/SecurityQr";
import { Spinner } from "../ui/Spinner";
import { ThemedText } from "../ui/Text";
import { Spacing } from "../ui/theme";

interface CodeCardProps {
  /** 12 groups of five digits; absent while they are worked out. */
  code: string | null | undefined;
  /** Of the two people. */
  ids: [string, string];
  /** The contact's first name. */
  name: string;
}

/** The code to scan, and the same as numbers to read out. */
export function CodeCard({ code, ids, name }: CodeCardProps) {
  if (!code) {
    return (
      <Card style={[styles.card, styles.waiting]}>
        <Spinner />
      </Card>
    );
  }
  return (
    <Card style={styles.card}>
      <Animated.View entering={FadeIn.duration(200)} style={styles.code}>
        <SecurityQr
          value={securityQr(code, ...ids)}
          label={t("QR code of your security code with {name}", { name })}
        />
        <View
          accessible
          accessibilityRole="image"
          accessibilityLabel={t("Security code: {value}", { value: code })}
          style={styles.numbers}
        >
          {code.split(" ").map((group, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two groups may have the same digits
            <ThemedText key={index} type="mono" style={styles.group}>
              {group}
            </ThemedText>
          ))}
        </View>
      </Animated.View>
    </Card>
  );
}

const ROW_HEIGHT = 32;
const CODE_HEIGHT = QR_SIZE + 2 * QR_MARGIN + Spacing.four + 4 * ROW_HEIGHT;

const styles = StyleSheet.create({
  card: { paddingVertical: Spacing.four },
  // As tall as the code, so that nothing moves when it comes.
  waiting: { height: CODE_HEIGHT + 2 * Spacing.four, justifyContent: "center" },
  code: { gap: Spacing.four },
  numbers: {
    alignSelf: "center",
    flexDirection: "row",
    flexWrap: "wrap",
    justifyContent: "space-between",
    maxWidth: 300,
    width: "100%",
  },
  // Three in a row, and fewer of very large ones: they must not break.
  group: {
    flexShrink: 0,
    fontSize: 21,
    letterSpacing: 1.5,
    lineHeight: ROW_HEIGHT,
    minWidth: "30%",
    textAlign: "center",
  },
});
