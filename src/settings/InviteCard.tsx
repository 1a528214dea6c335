/*
 * Shows a pressable gradient banner that opens the sheet for inviting friends. The card holds one
 * piece of state, whether the sheet is open: a press sets it, and the sheet's own close callback
 * clears it. Making the invite link is left to the sheet.
 */
import { Image } from "expo-image";
import { LinearGradient } from "expo-linear-gradient";
import { useState } from "react";
import { StyleSheet, View } from "react-native";
import { InviteSheet } from "../auth/invites/InviteSheet";
import { t } from "../foundation/i18n";
import { ILLUSTRATIONS } from "../ui/art";
import { PressableScale } from "../ui/PressableScale";
import { ThemedText } from "../ui/Text";
import { Radius, Spacing, useTheme } from "../ui/theme";

export function InviteCard() {
  const theme = useTheme();
  const [isOpen, setOpen] = useState(false);
  // The sheet is a sibling of the pressable card, not a child, so touches inside it are not nested
  // in the card's press area.
  return (
    <>
      <PressableScale
        accessibilityRole="button"
        scaleTo={0.985}
        onPress={() => setOpen(true)}
        style={styles.card}
      >
        <LinearGradient
          colors={[theme.gradientStart, theme.gradientEnd]}
          start={{ x: 0, y: 0 }}
          end={{ x: 1, y: 1 }}
          style={StyleSheet.absoluteFill}
        />
        <View style={styles.words}>
          <ThemedText type="subtitle" style={styles.title}>
            {t("Invite friends")}
          </ThemedText>
          <ThemedText type="small" style={styles.text}>
            {t("Tolvex is invite-only. Send a one-time link to someone you trust.")}
          </ThemedText>
        </View>
        <View aria-hidden>
          <Image source={ILLUSTRATIONS.invites} contentFit="contain" style={styles.picture} />
        </View>
      </PressableScale>
      <InviteSheet visible={isOpen} onClose={() => setOpen(false)} />
    </>
  );
}

/**
 * `overflow: "hidden"` clips the absolutely filled gradient to the rounded corners. Both text
 * colours are fixed whites because they lie on the gradient, not on a theme surface.
 */
const styles = StyleSheet.create({
  card: {
    alignItems: "center",
    borderRadius: Radius.lg,
    flexDirection: "row",
    gap: Spacing.three,
    overflow: "hidden",
    padding: Spacing.three,
  },
  words: { flex: 1, gap: Spacing.one },
  title: { color: "#FFFFFF" },
  text: { color: "rgba(255,255,255,0.88)" },
  picture: { height: 86, width: 86 },
});
