/*
 * Shows a pill for a raised hand and one for a shared screen, each of which is a button that ends
 * what it names. With neither going on, nothing is drawn at all, not even an empty row.
 */
import { StyleSheet, View } from "react-native";
import { t } from "../../foundation/i18n";
import { useCallTheme } from "../callScheme";
import { ActionWord, PillButton, PillRow, PillText } from "./Pill";

interface CallPillsProps {
  handUp: boolean;
  onLowerHand: () => void;
  sharing: boolean;
  onStopSharing: () => void;
}

/** Reminds of what goes on, and ends it with one press. */
export function CallPills({ handUp, onLowerHand, sharing, onStopSharing }: CallPillsProps) {
  // Read before the early return, because React needs the same hooks in the same order at each
  // render.
  const theme = useCallTheme();
  if (!handUp && !sharing) return null;
  return (
    <PillRow>
      {handUp && (
        <PillButton label={t("Lower your hand")} onPress={onLowerHand}>
          <PillText>{t("✋ Hand raised")}</PillText>
          <ActionWord>{t("Lower")}</ActionWord>
        </PillButton>
      )}
      {sharing && (
        <PillButton label={t("Stop sharing your screen")} onPress={onStopSharing}>
          <View style={[styles.live, { backgroundColor: theme.danger }]} />
          <PillText>{t("Sharing your screen")}</PillText>
          <ActionWord>{t("Stop")}</ActionWord>
        </PillButton>
      )}
    </PillRow>
  );
}

/**
 * A radius of half the side turns the square of 8 into a dot.
 */
const styles = StyleSheet.create({ live: { borderRadius: 4, height: 8, width: 8 } });
